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
  type Values,
  withSetup,
} from "#forms";
import {
  addAmounts,
  type CurrencyAmount,
  type CurrencyTotal,
  formatMoney,
  formatWithTwoDecimals,
  sumByCurrency,
} from "./amounts.ts";
import { currencyField } from "./choices.ts";

const exactTotalField = number("double", ["fin_exp.sub.grid.subtotal", 1], { readOnly: true, show: formatMoney });
/** Stored totals are shown in hundredths, new ones with all decimals that the user types. */
const roundedTotalField = withSetup(exactTotalField, (field, { isBlank }) => {
  if (!isBlank) field.text = formatWithTwoDecimals(field.value ?? 0);
});

/** Returns a list of read-only totals by currency. It is shown if the scheme has the given column. */
export const totalsListField = (column: string) =>
  rowList(
    {
      Currency: currencyField(["fin_exp.sub.grid.subtotal", 0], { readOnly: true }),
      Subtotal: roundedTotalField,
    },
    { ...currencyRowOptions, with: column },
  );

/** Options of lists with one row per currency, which the form creates. */
export const currencyRowOptions = {
  with: "Currency",
  subkey: "Currency",
  key: "Currency",
  allColumns: true,
  grows: false,
  summary: { title: "Currency", amount: ["Subtotal"] },
  exposedAs: { list: "giCurrency", id: "CurrencyId" },
} as const;

type TotalRowFields = {
  Currency: FieldType<Field<number | null>>;
  Subtotal: FieldType<Field<number | null>>;
};

const currencyAndTotalOf = (row: FieldsOf<TotalRowFields>): CurrencyTotal => [
  row.Currency.value ?? 0,
  row.Subtotal.value ?? 0,
];
type RowValues = Partial<Values<TotalRowFields>>;
const rowValuesOf = (row: FieldsOf<TotalRowFields>): RowValues =>
  Object.fromEntries(Object.entries(row).map(([name, { value }]) => [name, value]));
const toRowValues = ([Currency, Subtotal]: CurrencyTotal): RowValues => ({ Currency, Subtotal });

/**
 * Updates the totals when the rows of the same form change. What the user has typed beside a total is kept as long as the
 * total doesn't change.
 */
export function bindTotalsToRows<L extends FieldTypes>(
  form: Pick<Form, "on">,
  rows: Rows<L>,
  totals: Rows<TotalRowFields>,
  amountOf: (row: FieldsOf<L>) => CurrencyAmount,
): void {
  if (!rows.present || !totals.present || totals.readOnly) return;
  const calculateTotals = () => sumByCurrency(rows.counted.map(amountOf));
  // compare rounded totals: other clients store sums such as 78.00000000000001
  const comparisonKeyOf = ([currency, total]: CurrencyTotal) =>
    `${currency} ${formatWithTwoDecimals(addAmounts(total))}`;
  const storedValuesByTotal = new Map(
    totals.rows.map((row) => [comparisonKeyOf(currencyAndTotalOf(row)), rowValuesOf(row)]),
  );
  let lastTotals = calculateTotals();
  if (String([...storedValuesByTotal.keys()]) !== String(lastTotals.map(comparisonKeyOf)))
    totals.set(lastTotals.map((total) => storedValuesByTotal.get(comparisonKeyOf(total)) ?? toRowValues(total)));
  form.on([rows], () => {
    const newTotals = calculateTotals();
    if (String(newTotals) === String(lastTotals)) return;
    // incomplete rows aren't saved, so a save can change the totals although the user has typed nothing
    const hasIncompleteRows = rows.counted.length < rows.filled.length;
    if (!hasIncompleteRows) lastTotals = newTotals;
    const typedValuesByCurrency = new Map(
      hasIncompleteRows ? totals.rows.map((row) => [currencyAndTotalOf(row)[0], rowValuesOf(row)]) : [],
    );
    totals.set(newTotals.map((total) => ({ ...typedValuesByCurrency.get(total[0]), ...toRowValues(total) })));
  });
}

/** Adds the totals that weren't stored, because the user had typed nothing beside them. */
export function addMissingTotals<L extends FieldTypes>(
  rows: Rows<L>,
  totals: Rows<TotalRowFields>,
  amountOf: (row: FieldsOf<L>) => CurrencyAmount,
  typedColumn: string,
): void {
  const valuesByCurrency = new Map(totals.rows.map((row) => [currencyAndTotalOf(row)[0], rowValuesOf(row)]));
  const missingTotals = sumByCurrency(rows.rows.map(amountOf)).filter(([currency]) => !valuesByCurrency.has(currency));
  if (!totals.present || missingTotals.length === 0) return;
  for (const total of missingTotals) valuesByCurrency.set(total[0], { ...toRowValues(total), [typedColumn]: null });
  totals.set([...valuesByCurrency].sort(([a], [b]) => a - b).map(([, values]) => values));
}
