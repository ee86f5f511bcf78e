/** What a request comes to in each currency. */
import { type Field, type Form, type Kind, type Kinds, type Live, lines, number, type Rows } from "#forms";
import { type Amount, money, type Total, totalsOf } from "./amounts.ts";
import { currency } from "./offered.ts";

/** Totals that people only read; they show with this column of their section. */
export const totalsList = (column: string) =>
  lines(
    {
      Currency: currency(["fin_exp.sub.grid.subtotal", 0], { readOnly: true }),
      Subtotal: number("double", ["fin_exp.sub.grid.subtotal", 1], { readOnly: true, show: money }),
    },
    { ...perCurrency, with: column },
  );

/** One row a currency, made by the form. */
export const perCurrency = {
  with: "Currency",
  at: "Currency",
  key: "Currency",
  allColumns: true,
  grows: false,
  brief: { title: "Currency", amount: ["Subtotal"] },
  known: { list: "giCurrency", id: "CurrencyId" },
} as const;

interface TotalCells extends Kinds {
  Currency: Kind<Field<number | null>>;
  Subtotal: Kind<Field<number | null>>;
}

const totalOf = (row: Live<TotalCells>): Total => [row.Currency!.value ?? 0, row.Subtotal!.value ?? 0];

/**
 * The totals follow the lines of their own form: those that an earlier one shows stay. What people type beside a total
 * stays only as long as the total does.
 */
export function followLines<L extends Kinds, T extends TotalCells>(
  form: Pick<Form, "on">,
  lines: Rows<L>,
  totals: Rows<T>,
  count: (line: Live<L>) => Amount,
  typed?: string & keyof T,
): void {
  if (!lines.present || !totals.present || totals.readOnly) return;
  const found = () => totalsOf(lines.items.map(count));
  const typedBeside = (row: Live<T>) => typed && (row[typed] as Field<number | null>).value;
  const stored = new Map(totals.items.map((row) => [String(totalOf(row)), typedBeside(row)]));
  const show = (all: readonly Total[]) => {
    const cells = all.map(([Currency, Subtotal]) => {
      const part = stored.get(`${Currency},${Subtotal}`);
      return { Currency, Subtotal, ...(typed && part !== undefined && { [typed]: part }) };
    });
    totals.set(cells as never);
    stored.clear();
  };
  show(found());
  form.on([lines], () => {
    const now = found();
    if (String(now) !== String(totals.items.map(totalOf))) show(now);
  });
}

/** Only totals beside which something was typed are stored: readers get the others from the lines. */
export function showMissing<L extends Kinds, T extends TotalCells>(
  lines: Rows<L>,
  totals: Rows<T>,
  count: (line: Live<L>) => Amount,
  typed: string & keyof T,
): void {
  const stored = new Map(totals.items.map((row) => [totalOf(row)[0], row]));
  const missing = totalsOf(lines.items.map(count)).filter(([currency]) => !stored.has(currency));
  if (!totals.present || missing.length === 0) return;
  const all = [...totals.items.map(totalOf), ...missing].sort(([a], [b]) => a - b);
  const cells = all.map(([Currency, Subtotal]) => {
    return { Currency, Subtotal, [typed]: (stored.get(Currency)?.[typed] as Field | undefined)?.value ?? null };
  });
  totals.set(cells as never);
}
