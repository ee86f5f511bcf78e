/** The fields of a request's forms; all forms of one request share them, the newest of each section. */
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { ReadDate } from "../../core/date-time.ts";
import { RequestScheme } from "../model/request-scheme.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { additionalSection, CBaseWft, isRows, shortName } from "./base-wft.ts";
import type { Field, FieldSet, FormModel, Place, Rows, Sections, Setting } from "./field.ts";
import { asFormField } from "./form-field.ts";

/** Other code has days and times as the wire has them, or as people read them. */
function asHeld(field: Field, part: "value" | "text", value: unknown): unknown {
  const { control } = field;
  const text = String(value);
  if (part === "value" && text === "0") return asFormField(field).asStored(value);
  if (control === "time" && /^\d+:\d+$/.test(text)) {
    const [hours, minutes] = text.split(":").map(Number) as [number, number];
    return hours * 60 + minutes;
  }
  if (control !== "day" || !/^-?\d+$/.test(text)) return value;
  return text === "0" ? "" : ReadDate(text);
}

/** For code that only reads a request. */
const noSetting = (...trees: CConfig[]): Setting => ({
  isNew: false,
  editable: false,
  level: 0,
  trees,
  options: new CConfig(),
  scheme: new RequestScheme(new CConfig()),
  request: new CWorkFlow(),
  get models() {
    return models();
  },
});

type Short<N extends string> = N extends `${infer C}${infer Rest}`
  ? `${C extends " " | "." | "_" ? "" : C}${Short<Rest>}`
  : N;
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
    /** A scheme may have scripts that make its fields: they run once. */
    private readonly declared = new WeakMap<Setting, S>();

    constructor(form?: CConfig) {
      super();
      this.fill(this.sectionsAt(), new CConfig(), noSetting(), {});
      if (form) this.Import(form);
    }

    sectionsAt(at?: Setting): S {
      if (typeof sections !== "function") return sections;
      const found = (at && this.declared.get(at)) ?? sections(at);
      if (at) this.declared.set(at, found);
      return found;
    }

    Import(form: CConfig, at = noSetting(form), o: ImportOptions = {}): string[] {
      if (form.IsSubkeyExist(additionalSection)) this.cfgAdditionalFieldsCust = form.ObtainSubkey(additionalSection);
      return this.fill(this.sectionsAt(at), form, at, o);
    }

    private fill(all: Sections, form: CConfig, at: Setting, o: ImportOptions): string[] {
      const found: string[] = [];
      for (const [name, section] of Object.entries(all)) {
        const own = form.IsSubkeyExist(name) ? form.ObtainSubkey(name) : null;
        const tree = section.from ? section.from(at) : own;
        if (!tree && this.fields[name]) continue;
        const { isBlank = false, notify = () => {} } = o;
        const place: Place = { section: name, key: "", tree, at, isBlank, readOnly: !at.editable, notify };
        this.fields[name] = makeFields(section, place);
        this.filledIn.delete(name);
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
      const { fields, order, isKept, isShownOnly } = this.sectionsAt(place.at)[name]!;
      if (isShownOnly) return;
      const target = tree.GainSubkey(name);
      if (isKept && place.tree) target.Import("", place.tree);
      else for (const key of order) fields[key]!.write(this.fields[name]![key]!, target, { ...place, key });
    }

    /** All fields of the section: those that are not given are emptied. Its lines are given as a tree (`cfgDetail`). */
    private resetSection(name: string, values: Known): void {
      const place = { ...this.placeOf(name), tree: new CConfig(), isBlank: true };
      const section = this.sectionsAt(place.at)[name]!;
      const empty = makeFields(section, place);
      const tree = Object.values(values).find((value) => value instanceof CConfig);
      if (tree) this.trees[name] = tree;
      const lines = tree ? makeFields(section, { ...place, tree, isBlank: false }) : empty;
      for (const [key, field] of Object.entries(this.fields[name]!)) {
        if (isRows(field)) this.fields[name]![key] = lines[key]!;
        else field.value = (empty[key] as Field).value;
      }
      const given = Object.entries(values).flatMap(([property, value]) => {
        const found = value === undefined ? undefined : this.find(name, property);
        return found ? [{ ...found, value }] : [];
      });
      // a value brings its text, so the texts that are given come after it
      for (const { field, part, value } of given.sort(
        (a, b) => Number(a.part === "text") - Number(b.part === "text"),
      )) {
        field[part] = asHeld(field, part, value) as string;
      }
      this.filledIn.add(name);
      if (section.isKept) this.keepReset(name, tree);
    }

    /** A kept section goes back as its tree: the fields are written into it. */
    private keepReset(name: string, tree = new CConfig()): void {
      const form = new CConfig();
      form.Replace(name, tree);
      this.places[name] = { ...this.placeOf(name), tree: null };
      this.exportSection(name, form);
      this.trees[name] = form.ObtainSubkey(name);
      this.places[name].tree = this.trees[name];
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
