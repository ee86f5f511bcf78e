/** The departments' checklists for employees who join or leave. A scheme can have items that aren't defined here. */
import { lpkList } from "#client";
import {
  type Field,
  type FieldSet,
  type FieldType,
  type FieldTypes,
  type FormContext,
  fieldSet,
  fieldType,
  withSetup,
} from "#forms";
import type { CConfig } from "#records";
import { sectionGetters } from "./getters.ts";

/** The answer to an item: the number of a choice, or a text that was written on the desktop page. */
type Answer = number | string | null;

const answer = {
  control: "choice",
  read(tree: CConfig, name: string): Answer {
    const value = tree.ReadRawValue("", name);
    return typeof value === "number" || typeof value === "string" ? value || null : null;
  },
  write(tree: CConfig, name: string, value: Answer): void {
    if (typeof value === "number") tree.WriteDWord("", name, value);
    else tree.WriteString("", name, value ?? "");
  },
};

const item = (label: string): FieldType<Field<Answer>> =>
  withSetup(fieldType<Answer>(answer, label, { optionalColumn: true }), (field) => {
    const { value } = field;
    const writtenText = typeof value === "string" ? [{ value, text: value }] : [];
    const choices = () => lpkList("hr_em.wf.check", 3).map(([index, text]) => ({ value: index + 1, text }));
    field.choices = () => [...choices(), ...writtenText];
  });

/** Labels by the names of the items. Items that aren't checked off, such as a day, have a field type instead. */
type Items = Record<string, string | FieldType<Field<string>>>;
type Department = "Dpt" | "IT" | "Admin" | "Accounting" | "HR";
type Checklists = Record<Department, Items>;

/** Returns a section of the form for each department. Items of the scheme come first, in the scheme's order. */
export function checklists(defined: Checklists, context?: FormContext): Record<Department, FieldSet> {
  const form = context?.trees.at(-1);
  const sections = Object.entries(defined).map(([section, items]) => {
    const values = form?.ObtainSubkeyIfExist(section).GetAllValues(false) ?? [];
    const inForm = values.map(({ stValue }) => stValue).filter((name) => !/^[~!]/.test(name));
    const types = [...new Set([...inForm, ...Object.keys(items)])].map((name): [string, FieldTypes[string]] => {
      const labelOrType = items[name] ?? name;
      return [name, typeof labelOrType === "string" ? item(labelOrType) : labelOrType];
    });
    return [section, fieldSet(`hr_em.wf.${section}`, types)];
  });
  return Object.fromEntries(sections);
}

export const checklistGetters = (defined: Checklists): ReturnType<typeof sectionGetters> =>
  Object.assign({}, ...Object.entries(defined).map(([section, items]) => sectionGetters(section, Object.keys(items))));
