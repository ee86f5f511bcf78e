/** The departments' checklists for employees who join or leave. A scheme can have items that aren't defined here. */
import { lpkList } from "#client";
import {
  type Field,
  type FieldSet,
  type FieldType,
  type FieldTypes,
  type FormContext,
  fieldSet,
  makeFieldType,
  withSetup,
} from "#forms";
import type { CConfig } from "#records";
import { makeSectionGetters } from "./getters.ts";

/** The answer to an item: the number of a choice, or a text that was written on the desktop page. */
type ChecklistAnswer = number | string | null;

const answerCodec = {
  control: "choice",
  read(tree: CConfig, name: string): ChecklistAnswer {
    const value = tree.ReadRawValue("", name);
    return typeof value === "number" || typeof value === "string" ? value || null : null;
  },
  write(tree: CConfig, name: string, value: ChecklistAnswer): void {
    if (typeof value === "number") tree.WriteDWord("", name, value);
    else tree.WriteString("", name, value ?? "");
  },
};

const makeItemField = (label: string): FieldType<Field<ChecklistAnswer>> =>
  withSetup(makeFieldType<ChecklistAnswer>(answerCodec, label, { optionalColumn: true }), (field) => {
    const { value } = field;
    const textChoice = typeof value === "string" ? [{ value, text: value }] : [];
    const listChoices = () => lpkList("hr_em.wf.check", 3).map(([index, text]) => ({ value: index + 1, text }));
    field.choices = () => [...listChoices(), ...textChoice];
  });

/** Labels by the names of the items. Items that aren't checked off, such as a day, have a field type instead. */
type ChecklistItems = Record<string, string | FieldType<Field<string>>>;
type ChecklistDepartment = "Dpt" | "IT" | "Admin" | "Accounting" | "HR";
type Checklists = Record<ChecklistDepartment, ChecklistItems>;

/** Returns a section of the form for each department. Items of the scheme come first, in the scheme's order. */
export function makeChecklistSections(
  itemsByDepartment: Checklists,
  context?: FormContext,
): Record<ChecklistDepartment, FieldSet> {
  const latestForm = context?.trees.at(-1);
  const sections = Object.entries(itemsByDepartment).map(([section, items]) => {
    const namesInForm = (latestForm?.getSubkeyOrEmpty(section).listValueNames(false) ?? [])
      .map(({ stValue }) => stValue)
      .filter((name) => !/^[~!]/.test(name));
    const fieldTypes = [...new Set([...namesInForm, ...Object.keys(items)])].map(
      (name): [string, FieldTypes[string]] => {
        const labelOrType = items[name] ?? name;
        return [name, typeof labelOrType === "string" ? makeItemField(labelOrType) : labelOrType];
      },
    );
    return [section, fieldSet(`hr_em.wf.${section}`, fieldTypes)];
  });
  return Object.fromEntries(sections);
}

export const makeChecklistGetters = (itemsByDepartment: Checklists): ReturnType<typeof makeSectionGetters> =>
  Object.assign(
    {},
    ...Object.entries(itemsByDepartment).map(([section, items]) => makeSectionGetters(section, Object.keys(items))),
  );
