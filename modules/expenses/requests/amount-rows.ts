/** Rows of an amount with its reason, for loans, repayments and payment requests. */
import {
  type Field,
  type FieldsOf,
  type FieldType,
  type FieldTypes,
  type Form,
  isEmptyValue,
  number,
  type Rows,
  rowList,
  textArea,
} from "#forms";
import { formatMoney } from "./amounts.ts";
import { currencyField } from "./choices.ts";
import { bindTotalsToRows, type totalsListField } from "./totals.ts";

type FieldTypeOf<V> = FieldType<Field<V>>;
type AmountFieldTypes = {
  Currency: FieldTypeOf<number | null>;
  Amount: FieldTypeOf<number | null>;
};

/**
 * @param titles key of the language pack with the titles of all cells in their order
 * @param typeSpecificCells additional cells of a request type, which come first
 */
export function amountRowsField<R extends string, F extends FieldTypes>(
  titles: string,
  reasonName: R,
  typeSpecificCells: F = {} as F,
) {
  const labelKeyOfCell = (cellIndex: number) => [titles, Object.keys(typeSpecificCells).length + cellIndex] as const;
  const cellTypes = {
    ...typeSpecificCells,
    Currency: currencyField(labelKeyOfCell(0), { required: true }),
    Amount: number("double", labelKeyOfCell(1), { required: true, show: formatMoney }),
    [reasonName]: textArea(labelKeyOfCell(2), { required: true }),
  } as F & AmountFieldTypes & Record<R, FieldTypeOf<string>>;
  /** False for an amount of 0, or if only type-specific cells are filled in. */
  const needsEmptyRowBelow = (row: FieldsOf<typeof cellTypes>): boolean => {
    const valueOfCell = (name: string) => (row[name] as Field).value;
    const filledCellNames = Object.keys(cellTypes).filter((name) => !isEmptyValue(valueOfCell(name)));
    const isTypeSpecificCell = (name: string) => name in typeSpecificCells;
    return (
      !filledCellNames.every(isTypeSpecificCell) &&
      filledCellNames.some((name) => isTypeSpecificCell(name) || Boolean(valueOfCell(name)))
    );
  };
  return rowList(cellTypes, {
    with: "Currency",
    allColumns: true,
    digits: 3,
    grows: needsEmptyRowBelow,
    summary: { title: reasonName, amount: ["Currency", "Amount"] },
  });
}

interface RowListSection<R> {
  readonly Grid: R;
}
type TotalsListField = ReturnType<typeof totalsListField> extends FieldType<infer R> ? R : never;

export function bindTotalsToAmountRows(
  form: Pick<Form, "on">,
  {
    Details,
    Subtotal,
  }: { readonly Details: RowListSection<Rows<AmountFieldTypes>>; readonly Subtotal: RowListSection<TotalsListField> },
): void {
  bindTotalsToRows(form, Details.Grid, Subtotal.Grid, ({ Currency, Amount }) => [Currency.value, Amount.value]);
}
