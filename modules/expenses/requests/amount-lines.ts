/** Lines that say how much and what for, as loans, repayments and payment requests have them, with their totals. */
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
import { money } from "./amounts.ts";
import { currency } from "./offered.ts";
import { followLines, type totalsList } from "./totals.ts";

type Answer<V> = FieldType<Field<V>>;
interface AmountCells extends FieldTypes {
  Currency: Answer<number | null>;
  Amount: Answer<number | null>;
}

/** `titles` names the cells in their order; those that a type has besides come first. */
export function amountLines<R extends string, F extends FieldTypes>(titles: string, reason: R, first: F = {} as F) {
  const title = (place: number) => [titles, Object.keys(first).length + place] as const;
  const cells = {
    ...first,
    Currency: currency(title(0), { required: true }),
    Amount: number("double", title(1), { required: true, show: money }),
    [reason]: textArea(title(2), { required: true }),
  } as F & AmountCells & Record<R, Answer<string>>;
  return rowList(cells, {
    with: "Currency",
    allColumns: true,
    digits: 3,
    // neither a 0 alone nor what comes first is the end of a line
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
type Totals = ReturnType<typeof totalsList> extends FieldType<infer R> ? R : never;

export function followAmounts<C extends AmountCells>(
  form: Pick<Form, "on">,
  { Details, Subtotal }: { readonly Details: Section<Rows<C>>; readonly Subtotal: Section<Totals> },
): void {
  const count = ({ Currency, Amount }: FieldsOf<AmountCells>) => [Currency!.value, Amount!.value] as const;
  followLines(form, Details.Grid, Subtotal.Grid, count as never);
}
