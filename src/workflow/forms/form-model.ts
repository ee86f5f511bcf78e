/** The fields of a request's forms; all forms of one request share them, the newest of each section. */
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { table } from "../../core/config-node.ts";
import { copyValue } from "../../core/config-values.ts";
import { ReadDate } from "../../core/date-time.ts";
import { RequestScheme } from "../model/request-scheme.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { additionalSection, CBaseWft } from "./base-wft.ts";
import type { Field, FieldContext, FieldSet, FieldTypes, FormContext, FormModel, Rows, Sections } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { gettersOf, isRows, type KnownGetters, type Part, type Short, shortName } from "./getters.ts";
import type { RowList } from "./rows.ts";
import { isUnansweredMark } from "./stored-value.ts";

/** Other code has days and times as the wire has them, or as people read them. */
function asHeld(field: Field, value: unknown): unknown {
  const text = String(value);
  if (text === "0") return asFormField(field).asStored(value);
  if (field.control === "time" && /^\d+:\d+$/.test(text)) {
    const [hours, minutes] = text.split(":").map(Number) as [number, number];
    return hours * 60 + minutes;
  }
  return field.control === "day" && /^-?\d+$/.test(text) ? ReadDate(text) : value;
}

/** For code that only reads a request. */
const noSetting = (...trees: CConfig[]): FormContext => ({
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

type Known = Record<string, unknown>;
type Getters = Record<string, () => unknown>;
/** By which other code knows a section: iLeaveInfo, ResetLeaveInfo, ExportLeaveInfo. */
export type SectionNames<S> = { readonly [N in keyof S & string as `i${Short<N>}`]: Known } & {
  readonly [N in keyof S & string as `Reset${Short<N>}`]: (values: Known) => void;
} & { readonly [N in keyof S & string as `Export${Short<N>}`]: (tree: CConfig) => void };

export interface ImportOptions {
  isBlank?: boolean;
  notify?: FieldContext["notify"];
}

export interface OpenModel<S extends Sections> extends FormModel<S>, CBaseWft {
  readonly fields: FormModel<S>["fields"] & CBaseWft["fields"];
  Import(form: CConfig, at?: FormContext, o?: ImportOptions): string[];
  placeOf(section: string): FieldContext;
  /** The section's fields in their order. */
  fieldsIn(section: string): (Field | Rows)[];
  exportSection(name: string, tree: CConfig): void;
  sectionsAt(at?: FormContext): S;
}

type Other<S extends Sections> = string | ((fields: FormModel<S>["fields"]) => unknown);

type Declared<S extends Sections> = S | ((at?: FormContext) => S);
type Others<S extends Sections> = Readonly<Record<string, Other<S>>>;

class Model<S extends Sections> extends CBaseWft {
  readonly sections: Declared<S>;
  private readonly others: Others<S>;
  private readonly places: Record<string, FieldContext> = table();
  /** Sections that other code has handed over as a tree: all that they hold goes along with the fields. */
  private readonly handedOver: Record<string, CConfig> = table();
  /** A scheme may have scripts that make its fields: they run once. */
  private readonly declared = new WeakMap<FormContext, S>();

  constructor(sections: Declared<S>, others: Others<S>, form?: CConfig) {
    super();
    this.sections = sections;
    this.others = others;
    const getter = (other: Other<S>) => () =>
      typeof other === "string" ? (this as unknown as Getters)[other]!() : other(this.fields as never);
    this.offer(Object.entries(others).map(([name, other]) => [name, getter(other)]));
    this.fill(this.sectionsAt(), new CConfig(), noSetting(), {});
    if (form) this.Import(form);
  }

  /** What the class of the type gives itself goes before. */
  private offer(getters: [string, () => unknown][]): void {
    for (const [name, read] of getters) if (!(name in this)) Object.assign(this, { [name]: read });
  }
  protected override find(section: string, property: string) {
    const other = this.others[property];
    return super.find(section, typeof other === "string" ? other : property);
  }

  sectionsAt(at?: FormContext): S {
    const { sections } = this;
    if (typeof sections !== "function") return sections;
    const found = (at && this.declared.get(at)) ?? sections(at);
    if (at) this.declared.set(at, found);
    return found;
  }

  Import(form: CConfig, at = noSetting(form), o: ImportOptions = {}): string[] {
    if (form.IsSubkeyExist(additionalSection)) this.cfgAdditionalFieldsCust = form.ObtainSubkey(additionalSection);
    return this.fill(this.sectionsAt(at), form, at, o);
  }

  private fill(all: Sections, form: CConfig, at: FormContext, o: ImportOptions): string[] {
    const found: string[] = [];
    for (const [name, section] of Object.entries(all)) {
      const own = form.IsSubkeyExist(name) ? form.ObtainSubkey(name) : null;
      const tree = section.from ? section.from(at) : own;
      if (!tree && this.fields[name]) continue;
      const { isBlank = false, notify = () => {} } = o;
      const place: FieldContext = { section: name, key: "", tree, at, isBlank, readOnly: !at.editable, notify };
      this.fields[name] = makeFields(section, place);
      this.filledIn.delete(name);
      delete this.handedOver[name];
      if (!this.places[name]) this.nameSection(name);
      this.places[name] = place;
      if (!tree) continue;
      this.trees[name] = tree;
      found.push(name);
    }
    return found;
  }

  placeOf(section: string): FieldContext {
    return this.places[section]!;
  }

  fieldsIn(name: string): (Field | Rows)[] {
    const { order } = this.sectionsAt(this.placeOf(name).at)[name]!;
    return order.map((key) => this.fields[name]![key]!);
  }

  exportSection(name: string, tree: CConfig): void {
    const own = this.placeOf(name);
    // others fill in a request that they have not read: then the scheme of the open one says what is written
    const place = own.tree ? own : { ...own, tree: this.columnsOf(name), isBlank: true };
    const { fields, order, isKept, keepsOthers, isShownOnly } = this.sectionsAt(place.at)[name]!;
    if (isShownOnly) return;
    const target = tree.GainSubkey(name);
    const given = this.handedOver[name];
    if (isKept && own.tree && !given) {
      target.Import("", own.tree);
      return;
    }
    for (const key of order) {
      const field = this.fields[name]![key]!;
      if (given && isRows(field)) (field as unknown as RowList<FieldTypes>).write(target, true);
      else fields[key]!.write(field, target, { ...place, key });
    }
    const others = given ?? (keepsOthers && place.tree?.Export("", false));
    if (others) addMissing(target, others);
  }

  /** All fields of the section: those that are not given are emptied. Its lines are given as a tree (`cfgDetail`). */
  private resetSection(name: string, values: Known): void {
    const place = { ...this.placeOf(name), tree: new CConfig(), isBlank: true };
    const section = this.sectionsAt(place.at)[name]!;
    const tree = Object.values(values).find((value) => value instanceof CConfig);
    if (tree) this.trees[name] = tree;
    delete this.handedOver[name];
    if (tree || section.isKept) this.handedOver[name] = tree ?? new CConfig();
    const lines = makeFields(section, tree ? { ...place, tree, isBlank: false } : place);
    for (const [key, field] of Object.entries(this.fields[name]!)) {
      if (isRows(field)) this.fields[name]![key] = lines[key]!;
      // where "<None>" is an answer, nothing is that
      else field.value = asFormField(field).none ?? asFormField(field).emptyValue;
    }
    const found = Object.entries(values).flatMap(([property, value]) => {
      const one = value === undefined ? undefined : this.find(name, property);
      return one ? [{ ...one, value }] : [];
    });
    const isText = ({ part }: { part: Part }) => part === "text" || part === "stored";
    // a value brings its text, so the texts that are given come after it
    for (const { field, part, value } of found.sort((a, b) => Number(isText(a)) - Number(isText(b)))) {
      if (part === "value" || field.control === "day") field.value = asHeld(field, value);
      else if (isText({ part })) field.text = value as string;
    }
    this.filledIn.add(name);
  }

  private readKnown(name: string, key: string, part: Part): unknown {
    const field = this.fields[name]![key]!;
    if (isRows(field)) return this.trees[name] ? field.read(this.trees[name]) : "";
    const value = asFormField(field).exposedValue(part);
    return typeof value === "string" && !this.isKnown(name) ? "" : value;
  }

  private nameSection(name: string): void {
    const short = shortName(name);
    const read = (_: object, property: string | symbol) => this._ReadProperty(`i${short}`, String(property));
    Object.assign(this, {
      [`i${short}`]: new Proxy({}, { get: read }),
      [`Reset${short}`]: (values: Known = {}) => this.resetSection(name, values),
      [`Export${short}`]: (tree: CConfig) => this.exportSection(name, tree),
    });
    const getters = gettersOf(name, this.fields[name]!, (key, part) => this.readKnown(name, key, part));
    this.offer(Object.entries(getters));
  }
}

/**
 * `others` are names that don't follow from the declaration: each with the one that does, `GetName: "GetCandiIDTxt"`, or
 * with what it gives, `GetRenew: ({ Suggestion }) => Suggestion.Renew.value ?? true`.
 */
export function formModel<S extends Sections, O extends string = never>(
  sections: Declared<S>,
  others = {} as Readonly<Record<O, Other<S>>>,
): new (
  form?: CConfig,
) => OpenModel<S> & SectionNames<S> & KnownGetters<S> & { readonly [N in O]: () => unknown } {
  return class extends Model<S> {
    constructor(form?: CConfig) {
      super(sections, others, form);
    }
  } as never;
}

function addMissing(section: CConfig, given: CConfig): void {
  for (const { stValue } of given.GetAllValues(false)) {
    if (!section.IsValueExist("", stValue) && !isUnansweredMark(given, stValue)) copyValue(given, section, stValue);
  }
  for (const name of given.GetAllSubkeys(false)) section.Import(name, given.ObtainSubkey(name));
}

function makeFields(section: FieldSet, place: FieldContext): Record<string, Field | Rows> {
  const entries = Object.entries(section.fields).map(([key, kind]) => [key, kind.create({ ...place, key })]);
  return Object.fromEntries(entries);
}
