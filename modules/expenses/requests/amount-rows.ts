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
import { bindTotals, type totalsListField } from "./totals.ts";

type FieldTypeOf<V> = FieldType<Field<V>>;
type AmountCells = {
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
  const labelKeyOf = (place: number) => [titles, Object.keys(typeSpecificCells).length + place] as const;
  const cells = {
    ...typeSpecificCells,
    Currency: currencyField(labelKeyOf(0), { required: true }),
    Amount: number("double", labelKeyOf(1), { required: true, show: formatMoney }),
    [reasonName]: textArea(labelKeyOf(2), { required: true }),
  } as F & AmountCells & Record<R, FieldTypeOf<string>>;
  /** False for an amount of 0, or if only type-specific cells are filled in. */
  const needsEmptyRowBelow = (row: FieldsOf<typeof cells>): boolean => {
    const valueOfCell = (name: string) => (row[name] as Field).value;
    const filledCellNames = Object.keys(cells).filter((name) => !isEmptyValue(valueOfCell(name)));
    const isTypeSpecificCell = (name: string) => name in typeSpecificCells;
    return (
      !filledCellNames.every(isTypeSpecificCell) &&
      filledCellNames.some((name) => isTypeSpecificCell(name) || Boolean(valueOfCell(name)))
    );
  };
  return rowList(cells, {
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
type TotalRows = ReturnType<typeof totalsListField> extends FieldType<infer R> ? R : never;

export function bindTotalsToAmountRows(
  form: Pick<Form, "on">,
  {
    Details,
    Subtotal,
  }: { readonly Details: RowListSection<Rows<AmountCells>>; readonly Subtotal: RowListSection<TotalRows> },
): void {
  bindTotals(form, Details.Grid, Subtotal.Grid, ({ Currency, Amount }) => [Currency.value, Amount.value]);
}
