/** Creates the fields of company-defined forms. A script can define the editor; otherwise it follows from the value's type. */
import { lpk } from "#client";
import {
  choice,
  comboBox,
  date,
  departmentField,
  type Field,
  type FieldOptions,
  type FieldType,
  type FormContext,
  formatNumber,
  maxShownDecimals,
  number,
  placeField,
  siteField,
  userField,
  valueMustBeAmongChoices,
  wrappedText,
  yesNoField,
} from "#forms";
import { CConfig, text, WriteValueByType } from "#records";
import type { FieldDefinition, SectionDefinition } from "./definitions.ts";
import { emptyScriptInputs, getInterpreter } from "./interpreter.ts";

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
  // in rows, 0 means any number of decimals
  if (isList) return { kind: "number", decimals: decimals || undefined };
  // computed results show all their decimals
  return { kind: "number", decimals: decimals ?? (expression === "" ? 2 : undefined) };
}

function runEditorScript({ scripts }: FieldDefinition): Partial<FieldEditor> {
  const script = text.readAt(scripts, "", "New Editor");
  return script === ""
    ? {}
    : (getInterpreter().run(script, emptyScriptInputs, { args: [] }).value as Partial<FieldEditor>);
}

/** True if the stored value has more decimals than the field now allows. */
const hasMoreDecimals = (value: unknown, decimals: number | undefined): boolean =>
  typeof value === "number" &&
  decimals !== undefined &&
  Number(value.toFixed(decimals)) !== Number(value.toFixed(Math.max(decimals, maxShownDecimals)));

/** Users who fill in a form see all decimals, and readers as many as the field has. */
const makeNumberFormatter =
  (decimals: number | undefined) =>
  (value: number, { editable }: FormContext): string =>
    editable && (decimals === undefined || hasMoreDecimals(value, decimals))
      ? formatNumber(value)
      : value.toFixed(decimals ?? 2);

type CommonFieldOptions = Pick<FieldOptions<never>, "required" | "readOnly" | "name">;

function fieldTypeForEditor(
  { kind, label = "", decimals, choices = [], open }: FieldEditor,
  { type, expression }: FieldDefinition,
  isList: boolean,
  options: CommonFieldOptions,
): unknown {
  const choiceOptions = {
    ...options,
    choices: () => choices.map((one) => ({ value: String(one), text: String(one) })),
  };
  // the name of the selected employee, department, site or place isn't saved, but looked up by the id
  const recordFieldOptions = { ...options, savedText: false };
  const decimalOptions =
    isList || decimals === undefined ? { decimals, show: makeNumberFormatter(decimals) } : { decimals };
  const fieldTypeMakers: Record<FieldEditor["kind"], () => unknown> = {
    text: () => (type === CConfig.TYPE_BOOL ? yesNoField : wrappedText)(label, options),
    number: () => number(type === CConfig.TYPE_DWORD ? "integer" : "double", label, { ...options, ...decimalOptions }),
    choice() {
      if (open) return comboBox(label, choiceOptions);
      const choiceField = choice("text", label, choiceOptions);
      // a computed value needn't be among the choices, unless its formula returns them
      return expression === "" ? valueMustBeAmongChoices(choiceField) : choiceField;
    },
    date: () => date(label, options),
    employee: () => userField(label, recordFieldOptions),
    department: () => departmentField(label, recordFieldOptions),
    site: () => siteField(label, recordFieldOptions),
    place: () => placeField(label, recordFieldOptions),
  };
  if (!Object.hasOwn(fieldTypeMakers, kind)) throw new Error(`${lpk("gen_cwf.err.editor")} ${kind}`);
  return fieldTypeMakers[kind]();
}

export const fieldKeyOf = (fieldName: string): string => `Vars\\${fieldName}`;

export function makeFieldType(
  definition: FieldDefinition,
  { name: sectionName, isList }: SectionDefinition,
): FieldType<Field> {
  const { name, type, isReadOnly, isRequired } = definition;
  const editorSettings = { label: name, ...chooseDefaultEditor(definition, isList), ...runEditorScript(definition) };
  const options = { required: isRequired, readOnly: isReadOnly, name: `${sectionName}_${name}` };
  const fieldType = fieldTypeForEditor(editorSettings, definition, isList, options) as FieldType<Field>;
  return {
    create(context) {
      const storedValue = context.tree?.ReadRawValue("Vars", name);
      const initialValue = storedValue === undefined && !isList ? definition.initialValue : undefined;
      // third-party clients may have stored a chosen text as a list
      const replacingValue = Array.isArray(storedValue) ? storedValue.find((one) => one !== "") : initialValue;
      if (!context.tree || replacingValue === undefined) {
        const field = fieldType.create(context);
        if (isList && hasMoreDecimals(field.value, field.decimals)) field.decimals = undefined;
        return field;
      }
      const tree = new CConfig();
      WriteValueByType(tree, name, type, replacingValue, "Vars");
      return fieldType.create({ ...context, tree, isBlank: false });
    },
    /** Writes the value in the type that the scheme defines, not in the editor's. */
    write(field, section, context) {
      fieldType.write(field, section, context);
      const storedValues = section.GainSubkey("Vars");
      // a chosen text is stored as a text, and not as the list of its type
      if (storedValues.GetValueType("", name) !== type || type === CConfig.TYPE_STRING_SET)
        WriteValueByType(storedValues, name, type, field.value ?? "");
    },
  };
}
