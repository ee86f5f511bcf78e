/** Creates the fields of company-defined forms. A script can define the editor; otherwise it follows from the value's type. */
import { lpk } from "#client";
import {
  choice,
  comboBox,
  date,
  department,
  type Field,
  type FieldType,
  formatNumber,
  mustBeOffered,
  number,
  type Options,
  place,
  site,
  textArea,
  user,
} from "#forms";
import { CConfig, WriteValueByType } from "#records";
import type { FieldDefinition, SectionDefinition } from "./definitions.ts";
import { getInterpreter, nullInputs } from "./interpreter.ts";

/** Result of the script "New Editor". */
export interface FieldEditor {
  kind: "text" | "number" | "choice" | "date" | "employee" | "department" | "site" | "place";
  label?: string;
  /** For numbers. */
  decimals?: number;
  /** For choices. With `open`, the user can also enter other texts. */
  choices?: readonly unknown[];
  open?: boolean;
}

function chooseDefaultEditor(
  { type, choices, allowsOtherValues, decimals, expression }: FieldDefinition,
  isList: boolean,
): FieldEditor {
  if (type === CConfig.TYPE_STRING_SET) return { kind: "choice", choices, open: allowsOtherValues };
  if (type === CConfig.TYPE_DWORD) return { kind: "number", decimals: 0 };
  if (type !== CConfig.TYPE_DOUBLE) return { kind: "text" };
  // computed results show all their decimals
  const defaultDecimals = isList || expression !== "" ? undefined : 2;
  return { kind: "number", decimals: decimals ?? defaultDecimals };
}

function scriptedEditor({ scripts }: FieldDefinition): Partial<FieldEditor> {
  const script = scripts.ReadString("", "New Editor");
  return script === "" ? {} : (getInterpreter().run(script, nullInputs, { args: [] }).value as Partial<FieldEditor>);
}

/** True if the stored value has more decimals than the field now allows. */
const hasMoreDecimals = (value: unknown, decimals: number | undefined): boolean =>
  typeof value === "number" &&
  decimals !== undefined &&
  // ignores digits after the sixth: they are rounding errors
  Number(value.toFixed(decimals)) !== Number(value.toFixed(Math.max(decimals, 6)));

const showAllDecimals = (decimals: number | undefined) => (value: number) =>
  decimals === undefined || hasMoreDecimals(value, decimals) ? formatNumber(value) : value.toFixed(decimals);

type CommonOptions = Pick<Options<never>, "required" | "readOnly" | "name">;

function fieldTypeOf(
  { kind, label = "", decimals, choices = [], open }: FieldEditor,
  { type }: FieldDefinition,
  isList: boolean,
  o: CommonOptions,
): unknown {
  const list = { ...o, choices: () => choices.map((one) => ({ value: String(one), text: String(one) })) };
  // the name of the selected employee, department, site or place isn't saved, but looked up by the id
  const record = { ...o, savedText: false };
  const digits = isList || decimals === undefined ? { decimals, show: showAllDecimals(decimals) } : { decimals };
  const makers: Record<FieldEditor["kind"], () => unknown> = {
    text: () => textArea(label, o),
    number: () => number(type === CConfig.TYPE_DWORD ? "count" : "double", label, { ...o, ...digits }),
    choice: () => (open ? comboBox(label, list) : mustBeOffered(choice("text", label, list))),
    date: () => date(label, o),
    employee: () => user(label, record),
    department: () => department(label, record),
    site: () => site(label, record),
    place: () => place(label, record),
  };
  if (!Object.hasOwn(makers, kind)) throw new Error(`${lpk("gen_cwf.err.editor")} ${kind}`);
  return makers[kind]();
}

export const valueKey = (name: string): string => `Vars\\${name}`;

export function variableFieldType(
  variable: FieldDefinition,
  { name: set, isList }: SectionDefinition,
): FieldType<Field> {
  const { name, type, isReadOnly, isRequired } = variable;
  const editor = { label: name, ...chooseDefaultEditor(variable, isList), ...scriptedEditor(variable) };
  const o = { required: isRequired, readOnly: isReadOnly, name: `${set}_${name}` };
  const fieldType = fieldTypeOf(editor, variable, isList, o) as FieldType<Field>;
  return {
    create(context) {
      const isStored = context.tree?.IsValueExist("Vars", name);
      if (isList || isStored || !context.tree) {
        const field = fieldType.create(context);
        if (isList && hasMoreDecimals(field.value, field.decimals)) field.decimals = undefined;
        return field;
      }
      const tree = new CConfig();
      WriteValueByType(tree, name, type, variable.initialValue, "Vars");
      return fieldType.create({ ...context, tree, isBlank: false });
    },
    /** Writes the value in the type that the scheme defines, not in the editor's. */
    write(field, section, context) {
      // in a list, an empty number isn't stored, because it would be read as 0
      if (isList && field.control === "number" && field.value === null) return;
      fieldType.write(field, section, context);
      const values = section.GainSubkey("Vars");
      if (values.GetValueType("", name) !== type) WriteValueByType(values, name, type, field.value ?? "");
    },
  };
}
