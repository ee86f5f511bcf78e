/** The fields of a request's forms; all forms of one request share them, the newest of each section. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import { FormatBigId } from "../../core/numbers.ts";
import type { Field, FormModel, Place, Rows, Section, Sections, Setting } from "./field.ts";
import type { FormField } from "./form-field.ts";

export const additionalSection = "Additional Fields";

interface AdditionalValue {
  name: string;
  value: unknown;
  type: number;
}

/** What every type's form model can do. */
export class CBaseWft {
  cfgAdditionalFieldsCust: CConfig | null = null;
  private additional: AdditionalValue[] | null = null;
  readonly fields: Record<string, Record<string, Field | Rows>> = {};
  /** The trees from which the newest fields were read. */
  readonly trees: Record<string, CConfig> = {};

  GetPrecursor(): string {
    for (const fields of Object.values(this.fields)) {
      const precursor = fields.Precursor as Field<string> | undefined;
      if (precursor?.present) return precursor.value;
    }
    return "";
  }
  IsExistPrecursor(): boolean {
    return !["", "0"].includes(this.GetPrecursor());
  }
  GetPrecursorTxt(): string {
    return this.IsExistPrecursor() ? FormatBigId(this.GetPrecursor()) : lpk("<None>");
  }

  /** "_" and a blank in a value's name are equal. */
  IsNeedCol(section: string, name: string): boolean {
    const plain = (text: string) => text.replaceAll("_", " ").toLowerCase();
    const columns = this.trees[section]?.GetAllValues(false) ?? [];
    return columns.some(({ stValue }) => plain(stValue) === plain(name));
  }

  WriteLpkIndexOrString(tree: CConfig, name: string, value: unknown): void {
    if (typeof value === "number") tree.WriteDWord("", name, value);
    else tree.WriteString("", name, value);
  }

  GetAdditionalFieldValue(name: string): unknown {
    if (this.additional) return this.additional.find((one) => one.name === name)?.value ?? "";
    return this.cfgAdditionalFieldsCust?.ReadRawValue("", name) ?? "";
  }
  ResetAdditionalField(values: AdditionalValue[]): void {
    this.additional = values;
  }
  /** A chosen or computed value is stored as the text that was shown. */
  ExportAdditionalField(form: CConfig): void {
    const stored = this.cfgAdditionalFieldsCust;
    const values =
      this.additional ??
      (stored?.GetAllValues(false) ?? []).map(({ stValue: name }) => ({
        name,
        value: stored!.ReadRawValue("", name),
        type: stored!.GetValueType("", name),
      }));
    for (const { name, value, type } of values) WriteValueByType(form, name, type, value, additionalSection);
  }

  /** The value or the shown text of a field by the name that other code knows: "nEmployee", "stEmployeeSaveRawValue". */
  _ReadProperty<T = unknown>(record: string, property: string, otherwise?: T): T | undefined {
    const section = Object.keys(this.fields).find((name) => `i${name.replaceAll(" ", "")}` === record);
    const fields = Object.entries(this.fields[section ?? ""] ?? {});
    const wanted = property.replace(/^[a-z]+/, "");
    const isText = wanted.endsWith("SaveRawValue");
    const key = isText ? wanted.slice(0, -12) : wanted;
    const found = fields.find(([name]) => name.replace(/[ ._]/g, "") === key)?.[1] as Field | undefined;
    if (!found?.present) return otherwise;
    return (isText ? found.text : found.value) as T;
  }
}

const noSetting = (): Setting => ({
  isNew: false,
  editable: false,
  level: 0,
  trees: [],
  options: new CConfig(),
  request: null as never,
  get models() {
    return models();
  },
});

export interface ImportOptions {
  isBlank?: boolean;
  notify?: Place["notify"];
}

export interface OpenModel<S extends Sections> extends FormModel<S>, CBaseWft {
  readonly fields: FormModel<S>["fields"] & CBaseWft["fields"];
  Import(form: CConfig, at?: Setting, o?: ImportOptions): string[];
  placeOf(section: string): Place;
  sectionsAt(at?: Setting): S;
}

export function formModel<S extends Sections>(
  sections: S | ((at?: Setting) => S),
): new (
  form?: CConfig,
) => OpenModel<S> {
  class Model extends CBaseWft {
    readonly sections = sections;
    private readonly places: Record<string, Place> = {};

    constructor(form?: CConfig) {
      super();
      if (typeof sections !== "function") this.fill(sections, new CConfig(), noSetting(), {});
      if (form) this.Import(form);
    }

    sectionsAt(at?: Setting): S {
      return typeof sections === "function" ? sections(at) : sections;
    }

    Import(form: CConfig, at = noSetting(), o: ImportOptions = {}): string[] {
      if (form.IsSubkeyExist(additionalSection)) this.cfgAdditionalFieldsCust = form.ObtainSubkey(additionalSection);
      return this.fill(this.sectionsAt(at), form, at, o);
    }

    private fill(all: Sections, form: CConfig, at: Setting, o: ImportOptions): string[] {
      const found: string[] = [];
      for (const [name, section] of Object.entries(all)) {
        const tree = form.IsSubkeyExist(name) ? form.ObtainSubkey(name) : null;
        if (!tree && this.fields[name]) continue;
        const { isBlank = false, notify = () => {} } = o;
        const place: Place = { section: name, key: "", tree, at, isBlank, readOnly: !at.editable, notify };
        this.fields[name] = makeFields(section, place);
        this.places[name] = place;
        if (!tree) continue;
        this.trees[name] = tree;
        found.push(name);
      }
      return found;
    }

    placeOf(section: string): Place {
      return this.places[section]!;
    }
  }
  return Model as never;
}

function makeFields(section: Section, place: Place): Record<string, Field | Rows> {
  const entries = Object.entries(section.fields).map(([key, kind]) => [key, kind.create({ ...place, key })]);
  return Object.fromEntries(entries);
}

export const isRows = (field: Field | Rows): field is Rows => field.control === "rows";
export const asFormField = (field: Field | Rows): FormField<unknown> => field as unknown as FormField<unknown>;
