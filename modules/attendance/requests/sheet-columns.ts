/** Columns that a scheme adds to a list of rows. Some are computed from the others by formulas. */
import {
  type AwaitResponse,
  choice,
  type Field,
  type FieldType,
  type Form,
  type FormContext,
  Formulas,
  findNames,
  formulaValueOf,
  type Rows,
  readOnlyText,
  removeColon,
  resultText,
  type SchemeField,
  type ScriptRunner,
  schemeFields,
  schemeFieldType,
  tryLoadScriptRunner,
} from "#forms";
import { CConfig, WriteValueByType } from "#records";

interface SheetColumn extends SchemeField {
  /** The name of the column's cells in a row. */
  key: string;
  /** The type of a formula's result. "choices" gives the list from which the user selects the value. */
  resultType?: "number" | "text" | "choices";
}

/** The first line of a formula is a comment with the type of its result. */
function resultTypeOf(formula: string): SheetColumn["resultType"] {
  const [firstLine = ""] = formula.split("\n");
  if (formula.startsWith("//type") && firstLine.includes("choice_box")) return "choices";
  return firstLine.includes("//datatype_string") ? "text" : "number";
}

export function readSheetColumns(context?: FormContext): SheetColumn[] {
  const columnsTree = context?.options.getSubkeyOrEmpty("Vars") ?? new CConfig();
  return schemeFields(columnsTree).map((field) => ({
    ...field,
    key: `Vars\\${field.name}`,
    // in columns for decimal numbers, 0 means "no default"
    start: field.type === CConfig.TYPE_DOUBLE && Number(field.start) === 0 ? "" : field.start,
    resultType: field.type === CConfig.TYPE_STRING_EXP ? resultTypeOf(field.expression) : undefined,
  }));
}

/** True if a formula computes the value, and the user can't enter one. */
export const isComputedColumn = ({ resultType }: SheetColumn): boolean =>
  resultType === "number" || resultType === "text";

function storedTypeOf({ type, resultType }: SheetColumn): number {
  if (resultType === "number") return CConfig.TYPE_DOUBLE;
  return resultType || type === CConfig.TYPE_STRING_SET ? CConfig.TYPE_STRING : type;
}

/** Returns a cell's value as formulas get it and as it is stored. */
const valueOfCell = (column: SheetColumn, cell: Field): string | number =>
  formulaValueOf(cell, storedTypeOf(column) === CConfig.TYPE_DOUBLE);

function baseFieldTypeOf(column: SheetColumn): FieldType<Field> {
  // results are texts, such as "8 h", also if only the number in them is stored
  if (isComputedColumn(column)) return readOnlyText("", { required: true }) as FieldType<Field>;
  if (column.resultType === "choices") {
    return choice("text", "", { required: true, choices: () => [] }) as FieldType<Field>;
  }
  return schemeFieldType(column, "", { required: true });
}

export function fieldTypeOf(column: SheetColumn): FieldType<Field> {
  const fieldType = baseFieldTypeOf(column);
  const fieldTypeWithoutDefault = baseFieldTypeOf({ ...column, start: "" });
  const storedType = storedTypeOf(column);
  return {
    create(context) {
      const hasStoredValue = context.tree?.IsValueExist("Vars", column.name);
      // a read-only row shows no defaults, only saved values
      const { create } = context.readOnly && !hasStoredValue ? fieldTypeWithoutDefault : fieldType;
      // the label is set here because the column's name isn't a key of the language pack
      return Object.assign(create(context), { label: column.name });
    },
    write(cell, section, context) {
      fieldType.write(cell, section, context);
      const valuesTree = section.GainSubkey("Vars");
      if (valuesTree.GetValueType("", column.name) !== storedType) {
        WriteValueByType(valuesTree, column.name, storedType, valueOfCell(column, cell));
      }
    },
  };
}

let formulaInterpreter: ScriptRunner | null = null;
/** Loads the interpreter for formulas. If that fails, a read-only form still opens and shows the saved results. */
export async function loadFormulaInterpreter(context: FormContext, ask: AwaitResponse): Promise<void> {
  if (formulaInterpreter || readSheetColumns(context).every(({ expression }) => expression === "")) return;
  const interpreterLoadResult = await tryLoadScriptRunner();
  if (interpreterLoadResult.bOk || context.editable)
    formulaInterpreter = await ask(Promise.resolve(interpreterLoadResult), "err.wfe.load");
}

type SheetRow = Record<string, Field>;

/** Sets the choices that a formula has returned. In an editable form, clears a value that isn't among them. */
function setCellChoices(cell: Field, offeredValues: readonly unknown[], isEditable: boolean): void {
  const choiceTexts = offeredValues.map(String);
  cell.choices = choiceTexts.map((text) => ({ value: text, text }));
  if (isEditable && !choiceTexts.includes(String(cell.value))) cell.value = "";
}

/** Computes the formulas of each row, also in read-only forms. */
export function computeFormulasOnChange(form: Form, sheet: Rows): void {
  const sheetColumns = readSheetColumns(form);
  const computedColumns = sheetColumns.filter(({ expression }) => expression !== "");
  if (computedColumns.length === 0 || !formulaInterpreter) return;
  const formulas = new Formulas(form, formulaInterpreter);
  const columnNames = sheetColumns.map(({ name }) => name);

  function computeRow(row: SheetRow): void {
    const { Employee: employee, Remarks: remarks } = row as Record<"Employee" | "Remarks", Field>;
    const columnValues = Object.fromEntries(
      sheetColumns.map((column) => [column.name, valueOfCell(column, row[column.key]!)]),
    );
    const employeeId = employee.value ?? "";
    const formulaInputs = {
      uid: employeeId,
      cfgWfs: form.scheme.tree,
      row: { ...columnValues, Employee: employeeId, Remarks: remarks.value },
    };
    const showResult = (column: SheetColumn, result: unknown) => {
      const cell = row[column.key]!;
      // an empty text is a result, too: row.Hours > 8 ? "overtime" : ""
      cell.required = result !== "";
      if (Array.isArray(result)) {
        setCellChoices(cell, result, form.editable);
        return cell.value;
      }
      cell.value = resultText(result);
      return result;
    };
    // if a formula fails, the following ones aren't computed, and no error shows
    const error = formulas.compute(
      row,
      { fields: computedColumns, inputs: formulaInputs, values: "row", show: showResult },
      () => computeRow(row),
    );
    // the row then lacks a result, also if the last one was an empty text
    if (error) for (const { key } of computedColumns) row[key]!.required = true;
  }

  sheet.each((cells) => {
    const row = cells as SheetRow;
    for (const { key, expression } of computedColumns) {
      const usesEmployee = findNames(expression, ["uid", "Employee"]).length > 0;
      const employeeLabels = usesEmployee ? [removeColon(row.Employee!.label)] : [];
      row[key]!.derivedFrom = [...employeeLabels, ...findNames(expression, columnNames)];
    }
    form.on(Object.values(row), () => computeRow(row));
    form.on(Object.values(row), formulas.retryUnfinished, "blur");
    if (row.Employee!.value) computeRow(row);
  });
}
