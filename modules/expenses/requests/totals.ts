/** Totals of a request by currency. */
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
import { type Amount, formatHundredths, formatMoney, sum, type Total, totalsOf } from "./amounts.ts";
import { currency } from "./choices.ts";

const exact = number("double", ["fin_exp.sub.grid.subtotal", 1], { readOnly: true, show: formatMoney });
/** Stored totals are shown in hundredths, new ones with all decimals that the user types. */
const subtotal = withSetup(exact, (field, { isBlank }) => {
  if (!isBlank) field.text = formatHundredths(field.value ?? 0);
});

/** Returns a list of read-only totals by currency. It is shown if the scheme has the given column. */
export const totalsList = (column: string) =>
  rowList(
    {
      Currency: currency(["fin_exp.sub.grid.subtotal", 0], { readOnly: true }),
      Subtotal: subtotal,
    },
    { ...perCurrency, with: column },
  );

/** Options of lists with one row per currency, which the form creates. */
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
 * Updates the totals when the rows of the same form change. What the user has typed beside a total is kept as long as the
 * total doesn't change.
 */
export function bindTotals<L extends FieldTypes, T extends TotalCells>(
  form: Pick<Form, "on">,
  rows: Rows<L>,
  totals: Rows<T>,
  count: (row: FieldsOf<L>) => Amount,
): void {
  if (!rows.present || !totals.present || totals.readOnly) return;
  const calculateTotals = () => totalsOf(rows.counted.map(count));
  // compare rounded totals: other clients store sums such as 78.00000000000001
  const key = ([currency, total]: Total) => `${currency} ${formatHundredths(sum(total))}`;
  const stored = new Map(totals.rows.map((row) => [key(totalOf(row)), valuesOf(row)]));
  let lastTotals = calculateTotals();
  if (String([...stored.keys()]) !== String(lastTotals.map(key)))
    totals.set(lastTotals.map((total) => stored.get(key(total)) ?? asValues(total)) as never);
  form.on([rows], () => {
    const newTotals = calculateTotals();
    if (String(newTotals) === String(lastTotals)) return;
    // incomplete rows aren't saved, so a save can change the totals although the user has typed nothing
    const isSaved = rows.counted.length < rows.filled.length;
    if (!isSaved) lastTotals = newTotals;
    const typed = new Map(isSaved ? totals.rows.map((row) => [totalOf(row)[0], valuesOf(row)]) : []);
    totals.set(newTotals.map((total) => ({ ...typed.get(total[0]), ...asValues(total) })) as never);
  });
}

/** Adds the totals that weren't stored, because the user had typed nothing beside them. */
export function addMissingTotals<L extends FieldTypes, T extends TotalCells>(
  rows: Rows<L>,
  totals: Rows<T>,
  count: (row: FieldsOf<L>) => Amount,
  typedColumn: string & keyof T,
): void {
  const stored = new Map(totals.rows.map((row) => [totalOf(row)[0], valuesOf(row)]));
  const missing = totalsOf(rows.rows.map(count)).filter(([currency]) => !stored.has(currency));
  if (!totals.present || missing.length === 0) return;
  for (const total of missing) stored.set(total[0], { ...asValues(total), [typedColumn]: null });
  totals.set([...stored].sort(([a], [b]) => a - b).map(([, values]) => values) as never);
}
