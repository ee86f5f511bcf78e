/** The fields of a request's forms. All forms of a request share one model: each form replaces the sections that it has. */
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { makeDictionary } from "../../core/config-node.ts";
import { copyValue } from "../../core/config-values.ts";
import { formatStoredDay } from "../../core/date-time.ts";
import { RequestScheme } from "../model/request-scheme.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { additionalSectionName, CBaseWft } from "./base-wft.ts";
import type { Field, FieldContext, FieldSet, FieldTypes, FormContext, FormModel, Rows, Sections } from "./field.ts";
import { asFormField } from "./form-field.ts";
import {
  type GettersOfSections,
  isRows,
  makeGetters,
  type ToIdentifier,
  toIdentifier,
  type ValuePart,
} from "./getters.ts";
import type { RowList } from "./rows.ts";
import { isUnansweredMark } from "./stored-value.ts";

/** Converts values from third-party code, which has days and times as saved numbers or as texts. */
function parseThirdPartyValue(field: Field, value: unknown): unknown {
  // Comparing as text treats 0 and "0" alike. Either one is written to an empty tree and read back
  // by the field's codec, so the field gets what loading a saved 0 would give it.
  const valueText = String(value);
  if (valueText === "0") return asFormField(field).toStoredValue(value);
  if (field.control === "time" && /^\d+:\d+$/.test(valueText)) {
    // "7:30" becomes 7 * 60 + 30 = 450 minutes. A time in any other form falls through and is
    // returned unchanged.
    const [hours, minutes] = valueText.split(":").map(Number) as [number, number];
    return hours * 60 + minutes;
  }
  // Only whole numbers, also negative ones, count as saved days. A text that is already a date
  // doesn't match and stays as it is.
  return field.control === "day" && /^-?\d+$/.test(valueText) ? formatStoredDay(valueText) : value;
}

/** The context for code that only reads a request. */
const makeReadOnlyContext = (...trees: CConfig[]): FormContext => ({
  isNew: false,
  editable: false,
  level: 0,
  trees,
  options: new CConfig(),
  scheme: new RequestScheme(new CConfig()),
  request: new CWorkFlow(),
  // A getter, so that `models()` runs when a field asks for the models and not whenever a context
  // is made, which the constructor below already does.
  get models() {
    return models();
  },
});

type ValuesByPropertyName = Record<string, unknown>;
type GetterFunctions = Record<string, () => unknown>;
/** The members for third-party code: "Leave Info" gives iLeaveInfo, ResetLeaveInfo and ExportLeaveInfo. */
export type SectionAccessForThirdParty<S> = {
  readonly [N in keyof S & string as `i${ToIdentifier<N>}`]: ValuesByPropertyName;
} & {
  readonly [N in keyof S & string as `Reset${ToIdentifier<N>}`]: (values: ValuesByPropertyName) => void;
} & { readonly [N in keyof S & string as `Export${ToIdentifier<N>}`]: (tree: CConfig) => void };

/**
 * Without these options a form is read as one with saved values, and what its fields report goes
 * nowhere.
 */
export interface FormImportOptions {
  isBlank?: boolean;
  notify?: FieldContext["notify"];
}

export interface FullFormModel<S extends Sections> extends FormModel<S>, CBaseWft {
  readonly fields: FormModel<S>["fields"] & CBaseWft["fields"];
  Import(form: CConfig, context?: FormContext, options?: FormImportOptions): string[];
  contextOfSection(section: string): FieldContext;
  /** The fields of a section in the order in which they show. */
  fieldsOfSection(section: string): (Field | Rows)[];
  exportSection(name: string, tree: CConfig): void;
  sectionsOf(context?: FormContext): S;
}

/**
 * A string names another getter of the same model. A function gets the model's fields and computes
 * the result from them.
 */
type GetterNameOrFunction<S extends Sections> = string | ((fields: FormModel<S>["fields"]) => unknown);

type SectionsOrFunction<S extends Sections> = S | ((context?: FormContext) => S);
type ExtraThirdPartyGetters<S extends Sections> = Readonly<Record<string, GetterNameOrFunction<S>>>;

/**
 * Keeps the fields, context and tree of each section under the section's name. `readSections`
 * fills them, `replaceSectionValues` overwrites the fields with values from third-party code, and
 * `exportSection` writes them to a tree. The generated getters look up the fields at each call, so
 * they stay valid when another form replaces a section.
 */
class BaseFormModel<S extends Sections> extends CBaseWft {
  readonly sections: SectionsOrFunction<S>;
  private readonly extraThirdPartyGetters: ExtraThirdPartyGetters<S>;
  /**
   * The context with which each section was last read. Its `tree` is null as long as no form with
   * that section has been read. An entry also shows that the section's properties have been
   * defined.
   */
  private readonly sectionContexts: Record<string, FieldContext> = makeDictionary();
  /** Sections that third-party code has given as a tree: all of its values are saved, also those without a field. */
  private readonly sectionTreesSetByThirdParty: Record<string, CConfig> = makeDictionary();
  /** Cached, because a scheme may have scripts that make its fields. */
  private readonly sectionsByContext = new WeakMap<FormContext, S>();

  constructor(sections: SectionsOrFunction<S>, extraGetters: ExtraThirdPartyGetters<S>, form?: CConfig) {
    super();
    this.sections = sections;
    this.extraThirdPartyGetters = extraGetters;
    // The source is resolved at the call, so a getter can name one that `readSections` adds later.
    const makeGetter = (source: GetterNameOrFunction<S>) => () =>
      typeof source === "string" ? (this as unknown as GetterFunctions)[source]!() : source(this.fields as never);
    // These come before the sections are read, because the first getter with a name wins: they
    // take priority over generated ones.
    this.addGetters(Object.entries(extraGetters).map(([name, source]) => [name, makeGetter(source)]));
    // Reading an empty form gives the sections their fields, contexts and getters, so that
    // third-party code can fill in a model into which no form was imported.
    this.readSections(this.sectionsOf(), new CConfig(), makeReadOnlyContext(), {});
    if (form) this.Import(form);
  }

  /** Adds getters for third-party code. Methods of the type's own class have priority. */
  private addGetters(getters: [string, () => unknown][]): void {
    // `in` also finds inherited members, so methods of subclasses and of the base class aren't
    // replaced either.
    for (const [name, read] of getters) if (!(name in this)) Object.assign(this, { [name]: read });
  }
  protected override findFieldPart(section: string, property: string) {
    const getterNameOrFunction = this.extraThirdPartyGetters[property];
    // If the property is an alias such as `GetName: "GetCandiIDTxt"`, the search uses the name it
    // points to. A getter that is a function points to no field, so its own name is used.
    return super.findFieldPart(section, typeof getterNameOrFunction === "string" ? getterNameOrFunction : property);
  }

  sectionsOf(context?: FormContext): S {
    const { sections } = this;
    if (typeof sections !== "function") return sections;
    // The same context gives the same sections object again, so exporting uses the declarations
    // from which the fields were made. Without a context nothing is cached.
    const sectionsOfContext = (context && this.sectionsByContext.get(context)) ?? sections(context);
    if (context) this.sectionsByContext.set(context, sectionsOfContext);
    return sectionsOfContext;
  }

  /**
   * Returns the names of the sections for which the form has a tree. Without a context the fields
   * are read-only.
   */
  Import(form: CConfig, context = makeReadOnlyContext(form), options: FormImportOptions = {}): string[] {
    // A form without this subkey leaves the additional fields of an earlier form in place.
    if (form.IsSubkeyExist(additionalSectionName))
      this.cfgAdditionalFieldsCust = form.ObtainSubkey(additionalSectionName);
    return this.readSections(this.sectionsOf(context), form, context, options);
  }

  private readSections(all: Sections, form: CConfig, formContext: FormContext, options: FormImportOptions): string[] {
    const sectionNames: string[] = [];
    for (const [name, section] of Object.entries(all)) {
      const storedSectionTree = form.IsSubkeyExist(name) ? form.ObtainSubkey(name) : null;
      // If a section has `from`, its result counts even when it is null; the subkey of that name
      // is then ignored.
      const tree = section.from ? section.from(formContext) : storedSectionTree;
      // A section that this form lacks keeps the fields from an earlier form, with the user's
      // input. Only if there are none yet are they created, with a null tree.
      if (!tree && this.fields[name]) continue;
      const { isBlank = false, notify = () => {} } = options;
      const readOnly = !formContext.editable;
      const context: FieldContext = { section: name, key: "", tree, form: formContext, isBlank, readOnly, notify };
      this.fields[name] = makeFields(section, context);
      // What third-party code has set belonged to the old fields. If the marks stayed, the next
      // export would mix old values into the new section.
      this.sectionsFilledByThirdParty.delete(name);
      delete this.sectionTreesSetByThirdParty[name];
      // Must run before the context is stored, since a missing context is the sign that the
      // properties aren't defined yet.
      if (!this.sectionContexts[name]) this.defineSectionProperties(name);
      this.sectionContexts[name] = context;
      if (!tree) continue;
      this.sectionTrees[name] = tree;
      sectionNames.push(name);
    }
    return sectionNames;
  }

  contextOfSection(section: string): FieldContext {
    return this.sectionContexts[section]!;
  }

  fieldsOfSection(name: string): (Field | Rows)[] {
    // Uses the form from which this section was last read, which may be an earlier one than the
    // form imported last.
    const { order } = this.sectionsOf(this.contextOfSection(name).form)[name]!;
    return order.map((key) => this.fields[name]![key]!);
  }

  exportSection(name: string, tree: CConfig): void {
    const sectionContext = this.contextOfSection(name);
    // third-party code may fill in a request without reading it first: then the open request's columns are used
    const contextForExport = sectionContext.tree
      ? sectionContext
      : { ...sectionContext, tree: this.findSectionTree(name), isBlank: true };
    const { fields, order, isHidden, keepsOthers, isNeverSent } = this.sectionsOf(contextForExport.form)[name]!;
    if (isNeverSent) return;
    const targetTree = tree.GainSubkey(name);
    const treeSetByThirdParty = this.sectionTreesSetByThirdParty[name];
    // A hidden section is copied as a whole, without asking its fields. Once third-party code has
    // set it, the copy would bring back the old values, so the fields are written instead.
    if (isHidden && sectionContext.tree && !treeSetByThirdParty) {
      targetTree.Import("", sectionContext.tree);
      return;
    }
    // Fields whose keys aren't in `order` aren't written here.
    for (const key of order) {
      const field = this.fields[name]![key]!;
      if (treeSetByThirdParty && isRows(field)) (field as RowList<FieldTypes>).write(targetTree, true);
      else fields[key]!.write(field, targetTree, { ...contextForExport, key });
    }
    const valuesWithoutField = treeSetByThirdParty ?? (keepsOthers && contextForExport.tree?.copySubtree("", false));
    // Runs after the fields, because it skips values that exist: what a field has written wins
    // over the tree's value.
    if (valuesWithoutField) addMissingValues(targetTree, valuesWithoutField);
  }

  /** Sets all fields of the section, and clears those without a given value. Rows are given as a tree (`cfgDetail`). */
  private replaceSectionValues(name: string, values: ValuesByPropertyName): void {
    const blankSectionContext = { ...this.contextOfSection(name), tree: new CConfig(), isBlank: true };
    const section = this.sectionsOf(blankSectionContext.form)[name]!;
    const treeFromThirdParty = Object.values(values).find((value) => value instanceof CConfig);
    if (treeFromThirdParty) this.sectionTrees[name] = treeFromThirdParty;
    delete this.sectionTreesSetByThirdParty[name];
    // A hidden section gets an entry even if no tree was given. The empty tree adds no values, but
    // keeps `exportSection` from copying the old section.
    if (treeFromThirdParty || section.isHidden)
      this.sectionTreesSetByThirdParty[name] = treeFromThirdParty ?? new CConfig();
    const newFields = makeFields(
      section,
      treeFromThirdParty ? { ...blankSectionContext, tree: treeFromThirdParty, isBlank: false } : blankSectionContext,
    );
    // Plain fields stay the same objects and only change their values, so references to them
    // remain valid. Row lists are replaced by new ones, read from the given tree or empty.
    for (const [key, field] of Object.entries(this.fields[name]!)) {
      if (isRows(field)) this.fields[name]![key] = newFields[key]!;
      // a missing value means "<None>", if the field offers that
      else field.value = asFormField(field).noneValue ?? asFormField(field).emptyValue;
    }
    // Properties that are undefined or belong to no field are skipped; the field then stays
    // cleared.
    const fieldPartsToSet = Object.entries(values).flatMap(([property, value]) => {
      const fieldAndValuePart = value === undefined ? undefined : this.findFieldPart(name, property);
      return fieldAndValuePart ? [{ ...fieldAndValuePart, value }] : [];
    });
    const isTextPart = ({ part }: { part: ValuePart }) => part === "text" || part === "stored";
    // setting a value resets the text, so set the given texts last
    for (const { field, part, value } of fieldPartsToSet.sort(
      (a, b) => Number(isTextPart(a)) - Number(isTextPart(b)),
    )) {
      // A day field takes any part as its value, so that saved day numbers are converted there
      // too.
      if (part === "value" || field.control === "day") field.value = parseThirdPartyValue(field, value);
      else if (isTextPart({ part })) field.text = value as string;
    }
    this.sectionsFilledByThirdParty.add(name);
  }

  private readValueForThirdParty(name: string, key: string, part: ValuePart): unknown {
    const field = this.fields[name]![key]!;
    // Rows come from the section's tree and not from a value of the field. Without a tree the
    // result is an empty text.
    if (isRows(field)) return this.sectionTrees[name] ? field.readRowsForThirdParty(this.sectionTrees[name]) : "";
    const value = asFormField(field).readValueForThirdParty(part);
    // Texts are blanked if the model doesn't have the section, while numbers are returned as they
    // are.
    return typeof value === "string" && !this.hasSection(name) ? "" : value;
  }

  private defineSectionProperties(name: string): void {
    const sectionIdentifier = toIdentifier(name);
    const readSectionProperty = (_: object, property: string | symbol) =>
      this._ReadProperty(`i${sectionIdentifier}`, String(property));
    // Reading any property of the proxy calls `_ReadProperty`, so it shows current values.
    // Assigning to one doesn't change what is read.
    Object.assign(this, {
      [`i${sectionIdentifier}`]: new Proxy({}, { get: readSectionProperty }),
      // Called without values, it clears the whole section.
      [`Reset${sectionIdentifier}`]: (values: ValuesByPropertyName = {}) => this.replaceSectionValues(name, values),
      [`Export${sectionIdentifier}`]: (tree: CConfig) => this.exportSection(name, tree),
    });
    const getters = makeGetters(name, this.fields[name]!, (key, part) => this.readValueForThirdParty(name, key, part));
    this.addGetters(Object.entries(getters));
  }
}

/**
 * Creates the base class of a request type's form model. `extraGetters` adds getters whose names don't follow from the
 * declaration, as the name of another getter or as a function: `GetName: "GetCandiIDTxt"`,
 * `GetRenew: ({ Suggestion }) => Suggestion.Renew.value ?? true`.
 */
export function defineFormModel<S extends Sections, O extends string = never>(
  sections: SectionsOrFunction<S>,
  extraGetters = {} as Readonly<Record<O, GetterNameOrFunction<S>>>,
): new (
  form?: CConfig,
) => FullFormModel<S> & SectionAccessForThirdParty<S> & GettersOfSections<S> & { readonly [N in O]: () => unknown } {
  // The class keeps the declaration, so subclasses pass on only the form. The cast is needed
  // because the section members are added at run time, where TypeScript can't see them.
  return class extends BaseFormModel<S> {
    constructor(form?: CConfig) {
      super(sections, extraGetters, form);
    }
  } as never;
}

/** Copies the values and subkeys that the section doesn't have yet. */
function addMissingValues(section: CConfig, given: CConfig): void {
  for (const { stValue } of given.listValueNames(false)) {
    // Marks of unanswered fields aren't copied.
    if (!section.IsValueExist("", stValue) && !isUnansweredMark(given, stValue)) copyValue(given, section, stValue);
  }
  for (const subkey of given.listSubkeyNames(false)) section.Import(subkey, given.ObtainSubkey(subkey));
}

function makeFields(section: FieldSet, context: FieldContext): Record<string, Field | Rows> {
  // Each field gets its own copy of the context with its key, because fields keep the context for
  // later calls. Fields are created for all declared keys, also those missing from `order`.
  const keysAndFields = Object.entries(section.fields).map(([key, type]) => [key, type.create({ ...context, key })]);
  return Object.fromEntries(keysAndFields);
}
