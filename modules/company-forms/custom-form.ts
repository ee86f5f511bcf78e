/** Requests with company-defined forms, which can have formulas and scripts. */
import {
  date,
  defineFormModel,
  defineRequestType,
  type Field,
  type FieldSet,
  type FieldType,
  type FormContext,
  fieldSet,
  hiddenSection,
  precursorPicker,
  type Rows,
  rowList,
  type SummaryCells,
  textBox,
} from "#forms";
import { CConfig } from "#records";
import {
  type FieldDefinition,
  readSectionDefinitions,
  type SectionDefinition,
  sectionKeyOf,
  sortByKey,
} from "./definitions.ts";
import { fieldKeyOf, makeFieldType } from "./editors.ts";
import { eventHandlers } from "./events.ts";
import { FormScripts } from "./form-scripts.ts";
import { loadInterpreter } from "./interpreter.ts";

const customRequestType = 769;

const basicSections = {
  "Basic Info": fieldSet("Basic Info", {
    Precursor: precursorPicker("gen_cwf.wf.Precursor:", customRequestType),
    Day: date("gen_cwf.wf.Effective Day:", { required: true, optionalColumn: true }),
  }),
};

/** A hidden field that stores whether the section is a group of fields or a list of rows. */
const makeSectionTypeField = ({ type }: SectionDefinition): FieldType<Field<string>> => ({
  create: (context) => Object.assign(textBox("").create(context), { present: false }),
  write: (_, section) => section.WriteDWord("", "Type", type),
});

/** Unsaved forms contain the definitions of the columns beside the rows. */
function copyRowsWithoutColumnDefinitions(tree: CConfig): CConfig {
  const rowsTree = new CConfig();
  for (const name of tree.listSubkeyNames(false)) {
    if (tree.getSubkeyOrEmpty(`${name}\\Vars`).HasValue()) rowsTree.Replace(name, tree.ObtainSubkey(name));
  }
  return rowsTree;
}

/** A row's summary shows its first column and its last computed amount. */
function chooseSummaryCells(columns: readonly FieldDefinition[]): SummaryCells {
  const isComputedNumber = ({ expression, type }: FieldDefinition) => expression !== "" && type === CConfig.TYPE_DOUBLE;
  const amountColumn = columns.findLast(isComputedNumber);
  return { title: fieldKeyOf(columns[0]!.name), amount: amountColumn ? [fieldKeyOf(amountColumn.name)] : [] };
}

function makeRowListType(section: SectionDefinition): FieldType<Rows> {
  const columns = sortByKey(section.fields);
  const cellTypes = Object.fromEntries(columns.map((one) => [fieldKeyOf(one.name), makeFieldType(one, section)]));
  const rowListType = rowList(cellTypes, { summary: chooseSummaryCells(columns) }) as FieldType<Rows>;
  return {
    ...rowListType,
    create: (context) =>
      rowListType.create({ ...context, tree: context.tree && copyRowsWithoutColumnDefinitions(context.tree) }),
  };
}

function makeFieldSet(section: SectionDefinition): FieldSet {
  // the scheme no longer defines these fields: hide them, and keep the stored values unchanged
  if (!section.isDefined) return hiddenSection({});
  const isListWithColumns = section.isList && section.fields.length > 0;
  const fields = isListWithColumns
    ? [["Lines", makeRowListType(section)] as const]
    : sortByKey(section.fields).map((one) => [fieldKeyOf(one.name), makeFieldType(one, section)] as const);
  return fieldSet(section.name, [["Type", makeSectionTypeField(section)], ...fields]);
}

const makeCustomFormSections = (context?: FormContext): typeof basicSections => ({
  ...basicSections,
  ...Object.fromEntries(
    readSectionDefinitions(context).map((section) => [sectionKeyOf(section), makeFieldSet(section)]),
  ),
});

export class CWftCustom extends defineFormModel(makeCustomFormSections) {}

/** True if the form needs the interpreter. A read-only form needs it only if a script defines the editor of a field. */
const needsInterpreter = (context: FormContext): boolean =>
  context.editable ||
  readSectionDefinitions(context).some(({ fields }) =>
    fields.some(({ scripts }) => scripts.IsValueExist("", "New Editor")),
  );

export const customWorkflow = defineRequestType({
  id: customRequestType,
  title: "gen_cwf.wf.Custom Workflow",
  revocable: true,
  model: CWftCustom,
  events: eventHandlers,
  /** Adds the fields that the scheme's options define. */
  addOptionFields(form, options, level) {
    const definedFields = options.getSubkeyOrEmpty(`Fields\\${level}`);
    if (!definedFields.IsEmpty()) form.Import("Fields", definedFields);
  },
  async load(context, ask) {
    const isApplicant = context.editable && context.level === 0;
    // the list of people and the interpreter load in parallel, but `ask` reports only the first failure
    const userListRequest = isApplicant ? context.models.GetUserMgr().loadUserList() : null;
    if (needsInterpreter(context)) await loadInterpreter(ask);
    if (userListRequest) await ask(userListRequest, "err.basic.user.loadcfg");
  },
  rules: (form) => new FormScripts(form).rules,
});
