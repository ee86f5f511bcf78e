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
import { currency } from "./choices.ts";
import { bindTotals, type totalsField } from "./totals.ts";

type Answer<V> = FieldType<Field<V>>;
interface AmountCells extends FieldTypes {
  Currency: Answer<number | null>;
  Amount: Answer<number | null>;
}

/**
 * @param titles key of the language pack with the titles of all cells in their order
 * @param first additional cells of a request type, which come first
 */
export function amountRows<R extends string, F extends FieldTypes>(titles: string, reason: R, first: F = {} as F) {
  const title = (place: number) => [titles, Object.keys(first).length + place] as const;
  const cells = {
    ...first,
    Currency: currency(title(0), { required: true }),
    Amount: number("double", title(1), { required: true, show: formatMoney }),
    [reason]: textArea(title(2), { required: true }),
  } as F & AmountCells & Record<R, Answer<string>>;
  return rowList(cells, {
    with: "Currency",
    allColumns: true,
    digits: 3,
    // an amount of 0 or a value in the additional cells alone doesn't add the next empty row
    grows(row) {
      const filled = Object.keys(cells).filter((name) => !isEmptyValue((row[name] as Field).value));
      const isFirst = (name: string) => name in first;
      return !filled.every(isFirst) && filled.some((name) => isFirst(name) || Boolean((row[name] as Field).value));
    },
    summary: { title: reason, amount: ["Currency", "Amount"] },
  });
}

interface Section<R> {
  readonly Grid: R;
}
type Totals = ReturnType<typeof totalsField> extends FieldType<infer R> ? R : never;

export function bindAmounts<C extends AmountCells>(
  form: Pick<Form, "on">,
  { Details, Subtotal }: { readonly Details: Section<Rows<C>>; readonly Subtotal: Section<Totals> },
): void {
  const count = ({ Currency, Amount }: FieldsOf<AmountCells>) => [Currency!.value, Amount!.value] as const;
  bindTotals(form, Details.Grid, Subtotal.Grid, count as never);
}
