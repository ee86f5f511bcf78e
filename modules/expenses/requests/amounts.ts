/** Calculates amounts without binary rounding errors. The practice server uses it, too. */
import { ToFixed } from "#records";

/** Further decimals are rounding errors, such as 78.00000000000001 in requests of other clients. */
const maxDecimals = 8;

function decimalsOf(value: number): number {
  const [digits = "", exponent = "0"] = String(value).split("e");
  return Math.max(0, (digits.split(".")[1] ?? "").length - Number(exponent));
}
const exactly = (value: number, decimals: number): number =>
  Number(value.toFixed(Math.min(maxDecimals, decimals))) || 0;

/** Adds amounts exactly: 0.1 + 0.2 is 0.3. */
export function sum(...amounts: number[]): number {
  return exactly(
    amounts.reduce((total, amount) => total + amount, 0),
    Math.max(0, ...amounts.map(decimalsOf)),
  );
}

/** Multiplies and rounds to hundredths. */
export const product = (a: number, b: number): number => ToFixed(exactly(a * b, decimalsOf(a) + decimalsOf(b)));

const withDecimals = (minimumFractionDigits: number, maximumFractionDigits: number): ((amount: number) => string) =>
  new Intl.NumberFormat("en-US", { minimumFractionDigits, maximumFractionDigits }).format;
/** Shows at least two decimals, and all that the user has typed. */
export const formatMoney = withDecimals(2, maxDecimals);
export const formatHundredths = withDecimals(2, 2);
export const formatShortMoney = withDecimals(0, 2);

/** A row's currency and amount; null if they aren't set. */
export type Amount = readonly [currency: number | null, amount: number | null];
export type Total = readonly [currency: number, total: number];

/** Adds up the amounts of each currency, sorted by the currencies' ids. Rows without an amount don't count. */
export function totalsOf(rows: readonly Amount[]): Total[] {
  const totals = new Map<number, number>();
  for (const [currency, amount] of rows) {
    if (currency && amount !== null) totals.set(currency, sum(totals.get(currency) ?? 0, amount));
  }
  return [...totals].sort(([a], [b]) => a - b);
}
