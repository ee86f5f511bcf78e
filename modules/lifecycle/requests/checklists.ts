/** What the departments tick off when somebody comes or leaves. A request may list items that no table here knows. */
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

/** The number of an answer, or what somebody wrote instead on a computer. */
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
    const written = typeof value === "string" ? [{ value, text: value }] : [];
    const offered = () => lpkList("hr_em.wf.check", 3).map(([index, text]) => ({ value: index + 1, text }));
    field.choices = () => [...offered(), ...written];
  });

/** By the items' names: a label, or a kind of its own. */
type Items = Record<string, string | FieldType<Field<string>>>;
type Department = "Dpt" | "IT" | "Admin" | "Accounting" | "HR";
type Checklists = Record<Department, Items>;

/** The items of the form that is being built, in its order. */
export function checklists(known: Checklists, at?: FormContext): Record<Department, FieldSet> {
  const form = at?.trees.at(-1);
  const sections = Object.entries(known).map(([section, items]) => {
    const values = form?.ObtainSubkeyIfExist(section).GetAllValues(false) ?? [];
    const listed = values.map(({ stValue }) => stValue).filter((name) => !/^[~!]/.test(name));
    const kinds = [...new Set([...listed, ...Object.keys(items)])].map((name): [string, FieldTypes[string]] => {
      const found = items[name] ?? name;
      return [name, typeof found === "string" ? item(found) : found];
    });
    return [section, fieldSet(`hr_em.wf.${section}`, kinds)];
  });
  return Object.fromEntries(sections);
}

export const checklistGetters = (known: Checklists): ReturnType<typeof sectionGetters> =>
  Object.assign({}, ...Object.entries(known).map(([section, items]) => sectionGetters(section, Object.keys(items))));
