/** Calculates amounts without binary rounding errors. The practice server uses it, too. */
import { roundDecimals } from "#records";

/** Further decimals are rounding errors, such as 78.00000000000001 in requests of other clients. */
const maxDecimals = 8;

function countDecimals(value: number): number {
  const [digits = "", exponent = "0"] = String(value).split("e");
  return Math.max(0, (digits.split(".")[1] ?? "").length - Number(exponent));
}
const roundToDecimals = (value: number, decimals: number): number =>
  Number(value.toFixed(Math.min(maxDecimals, decimals))) || 0;

/** Adds amounts exactly: 0.1 + 0.2 is 0.3. */
export function addAmounts(...amounts: number[]): number {
  return roundToDecimals(
    amounts.reduce((total, amount) => total + amount, 0),
    Math.max(0, ...amounts.map(countDecimals)),
  );
}

/** Multiplies and rounds to hundredths. */
export const multiplyAmounts = (a: number, b: number): number =>
  roundDecimals(roundToDecimals(a * b, countDecimals(a) + countDecimals(b)));

const makeNumberFormatter = (
  minimumFractionDigits: number,
  maximumFractionDigits: number,
): ((amount: number) => string) =>
  new Intl.NumberFormat("en-US", { minimumFractionDigits, maximumFractionDigits }).format;
/** Shows at least two decimals, and all that the user has typed. */
export const formatMoney = makeNumberFormatter(2, maxDecimals);
export const formatWithTwoDecimals = makeNumberFormatter(2, 2);
export const formatWithUpToTwoDecimals = makeNumberFormatter(0, 2);

/** A row's currency and amount; null if they aren't set. */
export type CurrencyAmount = readonly [currency: number | null, amount: number | null];
export type CurrencyTotal = readonly [currency: number, total: number];

/** Adds up the amounts of each currency, sorted by the currencies' ids. Rows without an amount don't count. */
export function sumByCurrency(rows: readonly CurrencyAmount[]): CurrencyTotal[] {
  const totals = new Map<number, number>();
  for (const [currency, amount] of rows) {
    if (currency && amount !== null) totals.set(currency, addAmounts(totals.get(currency) ?? 0, amount));
  }
  return [...totals].sort(([a], [b]) => a - b);
}
