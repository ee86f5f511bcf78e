/** The fields of a request's forms. All forms of a request share one model: each form replaces the sections that it has. */
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { table } from "../../core/config-node.ts";
import { copyValue } from "../../core/config-values.ts";
import { ReadDate } from "../../core/date-time.ts";
import { RequestScheme } from "../model/request-scheme.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { additionalSectionName, CBaseWft } from "./base-wft.ts";
import type { Field, FieldContext, FieldSet, FieldTypes, FormContext, FormModel, Rows, Sections } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { gettersOf, isRows, type KnownGetters, type Part, type Short, shortName } from "./getters.ts";
import type { RowList } from "./rows.ts";
import { isUnansweredMark } from "./stored-value.ts";

/** Converts values from third-party code, which has days and times as saved numbers or as texts. */
function parseExposed(field: Field, value: unknown): unknown {
  const text = String(value);
  if (text === "0") return asFormField(field).asStored(value);
  if (field.control === "time" && /^\d+:\d+$/.test(text)) {
    const [hours, minutes] = text.split(":").map(Number) as [number, number];
    return hours * 60 + minutes;
  }
  return field.control === "day" && /^-?\d+$/.test(text) ? ReadDate(text) : value;
}

/** The context for code that only reads a request. */
const readOnlyContext = (...trees: CConfig[]): FormContext => ({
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

type ExposedValues = Record<string, unknown>;
type Getters = Record<string, () => unknown>;
/** The members for third-party code: "Leave Info" gives iLeaveInfo, ResetLeaveInfo and ExportLeaveInfo. */
export type SectionNames<S> = { readonly [N in keyof S & string as `i${Short<N>}`]: ExposedValues } & {
  readonly [N in keyof S & string as `Reset${Short<N>}`]: (values: ExposedValues) => void;
} & { readonly [N in keyof S & string as `Export${Short<N>}`]: (tree: CConfig) => void };

export interface ImportOptions {
  isBlank?: boolean;
  notify?: FieldContext["notify"];
}

export interface LiveModel<S extends Sections> extends FormModel<S>, CBaseWft {
  readonly fields: FormModel<S>["fields"] & CBaseWft["fields"];
  Import(form: CConfig, context?: FormContext, o?: ImportOptions): string[];
  contextOf(section: string): FieldContext;
  /** The fields of a section in the order in which they show. */
  fieldsOfSection(section: string): (Field | Rows)[];
  exportSection(name: string, tree: CConfig): void;
  sectionsOf(context?: FormContext): S;
}

type GetterSource<S extends Sections> = string | ((fields: FormModel<S>["fields"]) => unknown);

type Declared<S extends Sections> = S | ((context?: FormContext) => S);
type ExtraGetters<S extends Sections> = Readonly<Record<string, GetterSource<S>>>;

class Model<S extends Sections> extends CBaseWft {
  readonly sections: Declared<S>;
  private readonly extraGetters: ExtraGetters<S>;
  private readonly contexts: Record<string, FieldContext> = table();
  /** Sections that third-party code has given as a tree: all of its values are saved, also those without a field. */
  private readonly givenTrees: Record<string, CConfig> = table();
  /** Cached, because a scheme may have scripts that make its fields. */
  private readonly sectionsByContext = new WeakMap<FormContext, S>();

  constructor(sections: Declared<S>, extraGetters: ExtraGetters<S>, form?: CConfig) {
    super();
    this.sections = sections;
    this.extraGetters = extraGetters;
    const getter = (source: GetterSource<S>) => () =>
      typeof source === "string" ? (this as unknown as Getters)[source]!() : source(this.fields as never);
    this.addGetters(Object.entries(extraGetters).map(([name, source]) => [name, getter(source)]));
    this.fill(this.sectionsOf(), new CConfig(), readOnlyContext(), {});
    if (form) this.Import(form);
  }

  /** Adds getters for third-party code. Methods of the type's own class have priority. */
  private addGetters(getters: [string, () => unknown][]): void {
    for (const [name, read] of getters) if (!(name in this)) Object.assign(this, { [name]: read });
  }
  protected override findFieldPart(section: string, property: string) {
    const source = this.extraGetters[property];
    return super.findFieldPart(section, typeof source === "string" ? source : property);
  }

  sectionsOf(context?: FormContext): S {
    const { sections } = this;
    if (typeof sections !== "function") return sections;
    const found = (context && this.sectionsByContext.get(context)) ?? sections(context);
    if (context) this.sectionsByContext.set(context, found);
    return found;
  }

  Import(form: CConfig, context = readOnlyContext(form), o: ImportOptions = {}): string[] {
    if (form.IsSubkeyExist(additionalSectionName))
      this.cfgAdditionalFieldsCust = form.ObtainSubkey(additionalSectionName);
    return this.fill(this.sectionsOf(context), form, context, o);
  }

  private fill(all: Sections, form: CConfig, formContext: FormContext, o: ImportOptions): string[] {
    const found: string[] = [];
    for (const [name, section] of Object.entries(all)) {
      const own = form.IsSubkeyExist(name) ? form.ObtainSubkey(name) : null;
      const tree = section.from ? section.from(formContext) : own;
      if (!tree && this.fields[name]) continue;
      const { isBlank = false, notify = () => {} } = o;
      const readOnly = !formContext.editable;
      const context: FieldContext = { section: name, key: "", tree, form: formContext, isBlank, readOnly, notify };
      this.fields[name] = makeFields(section, context);
      this.sectionsFilledByThirdParty.delete(name);
      delete this.givenTrees[name];
      if (!this.contexts[name]) this.addSectionMembers(name);
      this.contexts[name] = context;
      if (!tree) continue;
      this.sectionTrees[name] = tree;
      found.push(name);
    }
    return found;
  }

  contextOf(section: string): FieldContext {
    return this.contexts[section]!;
  }

  fieldsOfSection(name: string): (Field | Rows)[] {
    const { order } = this.sectionsOf(this.contextOf(name).form)[name]!;
    return order.map((key) => this.fields[name]![key]!);
  }

  exportSection(name: string, tree: CConfig): void {
    const own = this.contextOf(name);
    // third-party code may fill in a request without reading it first: then the open request's columns are used
    const context = own.tree ? own : { ...own, tree: this.columnsOf(name), isBlank: true };
    const { fields, order, isHidden, keepsOthers, isNeverSent } = this.sectionsOf(context.form)[name]!;
    if (isNeverSent) return;
    const target = tree.GainSubkey(name);
    const given = this.givenTrees[name];
    if (isHidden && own.tree && !given) {
      target.Import("", own.tree);
      return;
    }
    for (const key of order) {
      const field = this.fields[name]![key]!;
      if (given && isRows(field)) (field as unknown as RowList<FieldTypes>).write(target, true);
      else fields[key]!.write(field, target, { ...context, key });
    }
    const others = given ?? (keepsOthers && context.tree?.Export("", false));
    if (others) addMissing(target, others);
  }

  /** Sets all fields of the section, and clears those without a given value. Rows are given as a tree (`cfgDetail`). */
  private resetSection(name: string, values: ExposedValues): void {
    const context = { ...this.contextOf(name), tree: new CConfig(), isBlank: true };
    const section = this.sectionsOf(context.form)[name]!;
    const tree = Object.values(values).find((value) => value instanceof CConfig);
    if (tree) this.sectionTrees[name] = tree;
    delete this.givenTrees[name];
    if (tree || section.isHidden) this.givenTrees[name] = tree ?? new CConfig();
    const newFields = makeFields(section, tree ? { ...context, tree, isBlank: false } : context);
    for (const [key, field] of Object.entries(this.fields[name]!)) {
      if (isRows(field)) this.fields[name]![key] = newFields[key]!;
      // a missing value means "<None>", if the field offers that
      else field.value = asFormField(field).none ?? asFormField(field).emptyValue;
    }
    const found = Object.entries(values).flatMap(([property, value]) => {
      const one = value === undefined ? undefined : this.findFieldPart(name, property);
      return one ? [{ ...one, value }] : [];
    });
    const isText = ({ part }: { part: Part }) => part === "text" || part === "stored";
    // setting a value resets the text, so set the given texts last
    for (const { field, part, value } of found.sort((a, b) => Number(isText(a)) - Number(isText(b)))) {
      if (part === "value" || field.control === "day") field.value = parseExposed(field, value);
      else if (isText({ part })) field.text = value as string;
    }
    this.sectionsFilledByThirdParty.add(name);
  }

  private readExposed(name: string, key: string, part: Part): unknown {
    const field = this.fields[name]![key]!;
    if (isRows(field)) return this.sectionTrees[name] ? field.read(this.sectionTrees[name]) : "";
    const value = asFormField(field).exposedValue(part);
    return typeof value === "string" && !this.hasSection(name) ? "" : value;
  }

  private addSectionMembers(name: string): void {
    const short = shortName(name);
    const read = (_: object, property: string | symbol) => this._ReadProperty(`i${short}`, String(property));
    Object.assign(this, {
      [`i${short}`]: new Proxy({}, { get: read }),
      [`Reset${short}`]: (values: ExposedValues = {}) => this.resetSection(name, values),
      [`Export${short}`]: (tree: CConfig) => this.exportSection(name, tree),
    });
    const getters = gettersOf(name, this.fields[name]!, (key, part) => this.readExposed(name, key, part));
    this.addGetters(Object.entries(getters));
  }
}

/**
 * Creates the base class of a request type's form model. `extraGetters` adds getters whose names don't follow from the
 * declaration, as the name of another getter or as a function: `GetName: "GetCandiIDTxt"`,
 * `GetRenew: ({ Suggestion }) => Suggestion.Renew.value ?? true`.
 */
export function formModel<S extends Sections, O extends string = never>(
  sections: Declared<S>,
  extraGetters = {} as Readonly<Record<O, GetterSource<S>>>,
): new (
  form?: CConfig,
) => LiveModel<S> & SectionNames<S> & KnownGetters<S> & { readonly [N in O]: () => unknown } {
  return class extends Model<S> {
    constructor(form?: CConfig) {
      super(sections, extraGetters, form);
    }
  } as never;
}

/** Copies the values and subkeys that the section doesn't have yet. */
function addMissing(section: CConfig, given: CConfig): void {
  for (const { stValue } of given.GetAllValues(false)) {
    if (!section.IsValueExist("", stValue) && !isUnansweredMark(given, stValue)) copyValue(given, section, stValue);
  }
  for (const name of given.GetAllSubkeys(false)) section.Import(name, given.ObtainSubkey(name));
}

function makeFields(section: FieldSet, context: FieldContext): Record<string, Field | Rows> {
  const entries = Object.entries(section.fields).map(([key, type]) => [key, type.create({ ...context, key })]);
  return Object.fromEntries(entries);
}
