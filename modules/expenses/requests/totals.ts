/** What a request comes to in each currency. */
import {
  type Field,
  type FieldsOf,
  type FieldType,
  type FieldTypes,
  type Form,
  number,
  type Rows,
  rowList,
  withSetup,
} from "#forms";
import { type Amount, inHundredths, money, sum, type Total, totalsOf } from "./amounts.ts";
import { currency } from "./offered.ts";

const exact = number("double", ["fin_exp.sub.grid.subtotal", 1], { readOnly: true, show: money });
/** Stored ones are cut to hundredths; what people are just typing is not. */
const subtotal = withSetup(exact, (field, { isBlank }) => {
  if (!isBlank) field.text = inHundredths(field.value ?? 0);
});

/** Totals that people only read; they show with this column of their section. */
export const totalsList = (column: string) =>
  rowList(
    {
      Currency: currency(["fin_exp.sub.grid.subtotal", 0], { readOnly: true }),
      Subtotal: subtotal,
    },
    { ...perCurrency, with: column },
  );

/** One row a currency, made by the form. */
export const perCurrency = {
  with: "Currency",
  subkey: "Currency",
  key: "Currency",
  allColumns: true,
  grows: false,
  summary: { title: "Currency", amount: ["Subtotal"] },
  exposedAs: { list: "giCurrency", id: "CurrencyId" },
} as const;

interface TotalCells extends FieldTypes {
  Currency: FieldType<Field<number | null>>;
  Subtotal: FieldType<Field<number | null>>;
}

const totalOf = (row: FieldsOf<TotalCells>): Total => [row.Currency!.value ?? 0, row.Subtotal!.value ?? 0];
type Values = Record<string, unknown>;
const valuesOf = (row: FieldsOf<TotalCells>): Values =>
  Object.fromEntries(Object.entries(row).map(([name, cell]) => [name, (cell as Field).value]));
const asValues = ([Currency, Subtotal]: Total): Values => ({ Currency, Subtotal });

/**
 * The totals follow the lines of their own form: those that an earlier one shows stay. What people type beside them
 * stays as long as the lines come to the same.
 */
export function followLines<L extends FieldTypes, T extends TotalCells>(
  form: Pick<Form, "on">,
  lines: Rows<L>,
  totals: Rows<T>,
  count: (line: FieldsOf<L>) => Amount,
): void {
  if (!lines.present || !totals.present || totals.readOnly) return;
  const found = () => totalsOf(lines.counted.map(count));
  // others simply add up, and store 78.00000000000001
  const key = ([currency, total]: Total) => `${currency} ${inHundredths(sum(total))}`;
  const stored = new Map(totals.rows.map((row) => [key(totalOf(row)), valuesOf(row)]));
  let shown = found();
  if (String([...stored.keys()]) !== String(shown.map(key)))
    totals.set(shown.map((total) => stored.get(key(total)) ?? asValues(total)) as never);
  form.on([lines], () => {
    const now = found();
    if (String(now) === String(shown)) return;
    // what is sent lacks lines that have gaps, but nobody has typed anything anew
    const isSaved = lines.counted.length < lines.filled.length;
    if (!isSaved) shown = now;
    const typed = new Map(isSaved ? totals.rows.map((row) => [totalOf(row)[0], valuesOf(row)]) : []);
    totals.set(now.map((total) => ({ ...typed.get(total[0]), ...asValues(total) })) as never);
  });
}

/** Only totals beside which something was typed are stored: readers get the others from the lines. */
export function showMissing<L extends FieldTypes, T extends TotalCells>(
  lines: Rows<L>,
  totals: Rows<T>,
  count: (line: FieldsOf<L>) => Amount,
  typed: string & keyof T,
): void {
  const stored = new Map(totals.rows.map((row) => [totalOf(row)[0], valuesOf(row)]));
  const missing = totalsOf(lines.rows.map(count)).filter(([currency]) => !stored.has(currency));
  if (!totals.present || missing.length === 0) return;
  for (const total of missing) stored.set(total[0], { ...asValues(total), [typed]: null });
  totals.set([...stored].sort(([a], [b]) => a - b).map(([, values]) => values) as never);
}
