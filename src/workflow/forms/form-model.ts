/** The fields of a request's forms; all forms of one request share them, the newest of each section. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import { ReadDate } from "../../core/date-time.ts";
import { FormatBigId } from "../../core/numbers.ts";
import { RequestScheme } from "../model/request-scheme.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { Field, FieldSet, FormModel, Place, Rows, Sections, Setting } from "./field.ts";
import type { FormField } from "./form-field.ts";

export const additionalSection = "Additional Fields";

/** "Leave Info" is known as "LeaveInfo". */
const shortName = (name: string): string =>
  name
    .split("\\")
    .at(-1)!
    .replace(/[ ._!]/g, "");
const namedRecords = { user: 1, site: 1, place: 1, costCenter: 1, jobPosition: 1 };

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
  private precursorOwner = "";

  /** Only for a type with several: the section ("iAppeal") whose precursor counts. */
  SetPrecursorOwnerObjName(record: string): void {
    this.precursorOwner = record;
  }

  GetPrecursor(): string {
    for (const [section, fields] of Object.entries(this.fields)) {
      if (this.precursorOwner && `i${shortName(section)}` !== this.precursorOwner) continue;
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
    const section = Object.keys(this.fields).find((name) => `i${shortName(name)}` === record);
    const found = section === undefined ? undefined : this.find(section, property);
    return found?.field.present ? (found.field[found.part] as T) : otherwise;
  }

  protected find(section: string, property: string): { field: Field; part: "value" | "text" } | undefined {
    const [, type, rest = ""] = /^([a-z]+)(.*)$/.exec(property) ?? [];
    const key = rest.replace(/(SaveRawValue|SRV)$/, "");
    const [name, field] = Object.entries(this.fields[section] ?? {}).find(([one]) => shortName(one) === key) ?? [];
    if (!name || !field || isRows(field)) return undefined;
    // "nArbiter" is the id, "stArbiter" the name that is shown for it; a text that is saved alone is its own value
    const isOwnText = name.startsWith("!") && typeof field.value === "string";
    const isText = !isOwnText && (key !== rest || (type === "st" && field.control in namedRecords));
    return { field: field as Field, part: isText ? "text" : "value" };
  }
}

/** Other code has days and times as the wire has them, or as people read them. */
function asHeld({ control }: Field, value: unknown): unknown {
  const text = String(value);
  if (control === "time" && /^\d+:\d+$/.test(text)) {
    const [hours, minutes] = text.split(":").map(Number) as [number, number];
    return hours * 60 + minutes;
  }
  if (control !== "day" || !/^-?\d+$/.test(text)) return value;
  return text === "0" ? "" : ReadDate(text);
}

const noSetting = (): Setting => ({
  isNew: false,
  editable: false,
  level: 0,
  trees: [],
  options: new CConfig(),
  scheme: new RequestScheme(new CConfig()),
  request: new CWorkFlow(),
  get models() {
    return models();
  },
});

type Short<N extends string> = N extends `${infer A} ${infer B}` ? `${A}${Short<B>}` : N;
type Known = Record<string, unknown>;
/** By which other code knows a section: iLeaveInfo, ResetLeaveInfo, ExportLeaveInfo. */
export type SectionNames<S> = { readonly [N in keyof S & string as `i${Short<N>}`]: Known } & {
  readonly [N in keyof S & string as `Reset${Short<N>}`]: (values: Known) => void;
} & { readonly [N in keyof S & string as `Export${Short<N>}`]: (tree: CConfig) => void };

export interface ImportOptions {
  isBlank?: boolean;
  notify?: Place["notify"];
}

export interface OpenModel<S extends Sections> extends FormModel<S>, CBaseWft {
  readonly fields: FormModel<S>["fields"] & CBaseWft["fields"];
  Import(form: CConfig, at?: Setting, o?: ImportOptions): string[];
  placeOf(section: string): Place;
  /** The section's fields in their order. */
  fieldsIn(section: string): (Field | Rows)[];
  exportSection(name: string, tree: CConfig): void;
  sectionsAt(at?: Setting): S;
}

export function formModel<S extends Sections>(
  sections: S | ((at?: Setting) => S),
): new (
  form?: CConfig,
) => OpenModel<S> & SectionNames<S> {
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
        if (!this.places[name]) this.nameSection(name);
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

    fieldsIn(name: string): (Field | Rows)[] {
      const { order } = this.sectionsAt(this.placeOf(name).at)[name]!;
      return order.map((key) => this.fields[name]![key]!);
    }

    exportSection(name: string, tree: CConfig): void {
      const place = this.placeOf(name);
      const target = tree.GainSubkey(name);
      const { fields, order } = this.sectionsAt(place.at)[name]!;
      for (const key of order) fields[key]!.write(this.fields[name]![key]!, target, { ...place, key });
    }

    /** All fields of the section: those that are not given are emptied. */
    private resetSection(name: string, values: Known): void {
      const empty = makeFields(this.sectionsAt(this.placeOf(name).at)[name]!, { ...this.placeOf(name), isBlank: true });
      for (const [key, field] of Object.entries(this.fields[name]!)) {
        if (!isRows(field)) field.value = (empty[key] as Field).value;
      }
      const given = Object.entries(values).flatMap(([property, value]) => {
        const found = value === undefined ? undefined : this.find(name, property);
        return found ? [{ ...found, value }] : [];
      });
      // a value brings its text, so the texts that are given come after it
      for (const { field, part, value } of given.sort(
        (a, b) => Number(a.part === "text") - Number(b.part === "text"),
      )) {
        field[part] = asHeld(field, value) as string;
      }
    }

    private nameSection(name: string): void {
      const short = shortName(name);
      const read = (_: object, property: string | symbol) => this._ReadProperty(`i${short}`, String(property));
      Object.assign(this, {
        [`i${short}`]: new Proxy({}, { get: read }),
        [`Reset${short}`]: (values: Known) => this.resetSection(name, values),
        [`Export${short}`]: (tree: CConfig) => this.exportSection(name, tree),
      });
    }
  }
  return Model as never;
}

function makeFields(section: FieldSet, place: Place): Record<string, Field | Rows> {
  const entries = Object.entries(section.fields).map(([key, kind]) => [key, kind.create({ ...place, key })]);
  return Object.fromEntries(entries);
}

export const isRows = (field: Field | Rows): field is Rows => field.control === "rows";
export const asFormField = (field: Field | Rows): FormField<unknown> => field as unknown as FormField<unknown>;
