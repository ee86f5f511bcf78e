/** Columns that a scheme adds to the lines of a sheet; some are computed from the others. */
import {
  type Ask,
  choice,
  type Field,
  type FieldType,
  type Form,
  type FormContext,
  Formulas,
  number,
  type Rows,
  requestScripts,
  resultText,
  type SchemeField,
  type Scripts,
  schemeFields,
  schemeFieldType,
} from "#forms";
import { CConfig, WriteValueByType } from "#records";

interface Column extends SchemeField {
  /** The cell's name in a line. */
  key: string;
  /** What a formula gives: a number, a text, or choices. */
  resultType?: "number" | "text" | "choices";
}

/** The first line of a formula says it. */
function resultOf(formula: string): Column["resultType"] {
  const [first = ""] = formula.split("\n");
  if (formula.startsWith("//type") && first.includes("choice_box")) return "choices";
  return first.includes("//datatype_string") ? "text" : "number";
}

export function columnsAt(at?: FormContext): Column[] {
  const tree = at?.options.ObtainSubkeyIfExist("Vars") ?? new CConfig();
  return schemeFields(tree).map((field) => ({
    ...field,
    key: `Vars\\${field.name}`,
    // only decimals of 0 stand for nothing
    start: hasStart(field) ? String(tree.ReadRawValue("", field.name)) : field.start,
    gives: field.type === CConfig.TYPE_STRING_EXP ? resultOf(field.expression) : undefined,
  }));
}
const hasStart = ({ type }: SchemeField): boolean =>
  ![CConfig.TYPE_DOUBLE, CConfig.TYPE_STRING_SET, CConfig.TYPE_STRING_EXP].includes(type);

/** Nobody can be asked for a result. */
export const isComputed = ({ resultType: gives }: Column): boolean => gives === "number" || gives === "text";

function storedType({ type, resultType: gives }: Column): number {
  if (gives === "number") return CConfig.TYPE_DOUBLE;
  return gives || type === CConfig.TYPE_STRING_SET ? CConfig.TYPE_STRING : type;
}

function editorOf(column: Column): FieldType<Field> {
  if (column.resultType === "number") return number("double", "", { readOnly: true }) as unknown as FieldType<Field>;
  if (column.resultType === "choices") {
    return choice("text", "", { required: true, choices: () => [] }) as unknown as FieldType<Field>;
  }
  return schemeFieldType(column, "", { required: true });
}

export function columnFieldType(column: Column): FieldType<Field> {
  const editor = editorOf(column);
  const withoutStart = editorOf({ ...column, start: "" });
  const type = storedType(column);
  return {
    create(place) {
      const isStored = place.tree?.IsValueExist("Vars", column.name);
      // who reads a line sees no default that nobody has stored
      const { create } = place.readOnly && !isStored ? withoutStart : editor;
      // the name is no key of the language pack
      return Object.assign(create(place), { label: column.name });
    },
    write(cell, section, place) {
      editor.write(cell, section, place);
      const values = section.GainSubkey("Vars");
      if (values.GetValueType("", column.name) !== type) {
        WriteValueByType(values, column.name, type, cell.value ?? "");
      }
    },
  };
}

let scripts: Scripts | null = null;
/** Before a form with formulas is built. Who only reads it can do without: the results were saved. */
export async function loadFormulas(at: FormContext, ask: Ask): Promise<void> {
  if (scripts || columnsAt(at).every(({ expression }) => expression === "")) return;
  const answer = await requestScripts();
  if (answer.bOk || at.editable) scripts = await ask(Promise.resolve(answer), "err.wfe.load");
}

type Line = Record<string, Field>;

function valueIn({ type, resultType: gives }: Column, { value }: Field): unknown {
  return value ?? (type === CConfig.TYPE_DOUBLE || gives === "number" ? 0 : "");
}

function show({ resultType: gives }: Column, cell: Field, result: unknown): void {
  const text = resultText(result);
  const amount = text === "" ? Number.NaN : Number(text);
  if (gives !== "number") {
    cell.value = text;
  } else {
    cell.value = Number.isFinite(amount) ? amount : null;
    cell.text = text;
  }
}

/** What a formula offers; a choice that it no longer offers is taken back while people can make another. */
function offer(cell: Field, offered: readonly unknown[], isEditable: boolean): void {
  const texts = offered.map(String);
  cell.choices = texts.map((text) => ({ value: text, text }));
  if (isEditable && !texts.includes(String(cell.value))) cell.value = "";
}

/** Each line computes its own results, also where it is only read. */
export function bindFormulas(form: Form, sheet: Rows): void {
  const columns = columnsAt(form);
  const formulas = columns.filter(({ expression }) => expression !== "");
  if (formulas.length === 0 || !scripts) return;
  const patient = new Formulas(form, scripts);

  function compute(line: Line): void {
    const { Employee: employee, Remarks: remarks } = line as Record<"Employee" | "Remarks", Field>;
    const values = Object.fromEntries(columns.map((one) => [one.name, valueIn(one, line[one.key]!)]));
    const uid = employee.value ?? "";
    const inputs = { uid, cfgWfs: form.scheme.tree, row: { ...values, Employee: uid, Remarks: remarks.value } };
    const take = (column: Column, result: unknown) => {
      const cell = line[column.key]!;
      if (Array.isArray(result)) {
        offer(cell, result, form.editable);
        return cell.value;
      }
      show(column, cell, result);
      return result;
    };
    // one that fails ends the computation without a word
    patient.compute(line, { fields: formulas, inputs, values: "row", show: take }, () => compute(line));
  }

  sheet.each((row) => {
    const line = row as unknown as Line;
    form.on(Object.values(line), () => compute(line));
    form.on(Object.values(line), patient.retryUnfinished, "blur");
    if (line.Employee!.value) compute(line);
  });
}
