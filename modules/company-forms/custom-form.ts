/** Requests with company-defined forms, which can have formulas and scripts. */
import {
  date,
  defineWorkflow,
  type Field,
  type FieldSet,
  type FieldType,
  type FormContext,
  fieldSet,
  formModel,
  hiddenSection,
  precursorRequest,
  type Rows,
  rowList,
  type SummaryCells,
  textBox,
} from "#forms";
import { CConfig } from "#records";
import { sectionOf, setsOf, sorted, type Variable, type VariableSet } from "./definitions.ts";
import { valueKey, variableFieldType } from "./editors.ts";
import { events } from "./events.ts";
import { FormScripts } from "./form-scripts.ts";
import { loadInterpreter } from "./interpreter.ts";

const customType = 769;

const basicSections = {
  "Basic Info": fieldSet("Basic Info", {
    Precursor: precursorRequest("gen_cwf.wf.Precursor:", customType),
    Day: date("gen_cwf.wf.Effective Day:", { required: true, optionalColumn: true }),
  }),
};

/** A hidden field that stores whether the set is a group of fields or a list of rows. */
const typeField = ({ type }: VariableSet): FieldType<Field<string>> => ({
  create: (context) => Object.assign(textBox("").create(context), { present: false }),
  write: (_, section) => section.WriteDWord("", "Type", type),
});

/** Leaves out the definitions of columns, which unsaved forms contain beside the rows. */
function rowsWithValues(tree: CConfig): CConfig {
  const stored = new CConfig();
  for (const name of tree.GetAllSubkeys(false)) {
    if (tree.ObtainSubkeyIfExist(`${name}\\Vars`).HasValue()) stored.Replace(name, tree.ObtainSubkey(name));
  }
  return stored;
}

/** A row's summary shows its first column and its last computed amount. */
function briefOf(columns: readonly Variable[]): SummaryCells {
  const isResult = ({ expression, type }: Variable) => expression !== "" && type === CConfig.TYPE_DOUBLE;
  const amount = columns.filter(isResult).slice(-1);
  return { title: valueKey(columns[0]!.name), amount: amount.map(({ name }) => valueKey(name)) };
}

function rowsField(set: VariableSet): FieldType<Rows> {
  const columns = sorted(set.variables);
  const cells = Object.fromEntries(columns.map((one) => [valueKey(one.name), variableFieldType(one, set)]));
  const type = rowList(cells, { summary: briefOf(columns) }) as FieldType<Rows>;
  return {
    ...type,
    create: (context) => type.create({ ...context, tree: context.tree && rowsWithValues(context.tree) }),
  };
}

function fieldSetOf(set: VariableSet): FieldSet {
  // the scheme no longer defines these fields: hide them, and keep the stored values unchanged
  if (!set.isDefined) return hiddenSection({});
  const isList = set.isList && set.variables.length > 0;
  const fields = isList
    ? [["Lines", rowsField(set)] as const]
    : sorted(set.variables).map((one) => [valueKey(one.name), variableFieldType(one, set)] as const);
  return fieldSet(set.name, [["Type", typeField(set)], ...fields]);
}

const sectionsOf = (context?: FormContext): typeof basicSections => ({
  ...basicSections,
  ...Object.fromEntries(setsOf(context).map((set) => [sectionOf(set), fieldSetOf(set)])),
});

export class CWftCustom extends formModel(sectionsOf) {}

/** True if the form needs the interpreter. A read-only form needs it only if a script defines the editor of a field. */
const needsScripts = (context: FormContext): boolean =>
  context.editable ||
  setsOf(context).some(({ variables }) => variables.some(({ scripts }) => scripts.IsValueExist("", "New Editor")));

export const customWorkflow = defineWorkflow({
  id: customType,
  title: "gen_cwf.wf.Custom Workflow",
  revocable: true,
  model: CWftCustom,
  events,
  addOptionFields(form, options, level) {
    const defined = options.ObtainSubkeyIfExist(`Fields\\${level}`);
    if (!defined.IsEmpty()) form.Import("Fields", defined);
  },
  async load(context, ask) {
    const isApplicant = context.editable && context.level === 0;
    // the list of people and the interpreter load in parallel, but `ask` reports only the first failure
    const people = isApplicant ? context.models.GetUserMgr().RetriveMinInfoList() : null;
    if (needsScripts(context)) await loadInterpreter(ask);
    if (people) await ask(people, "err.basic.user.loadcfg");
  },
  rules: (form) => new FormScripts(form).rules,
});
