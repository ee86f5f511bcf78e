/** Money as people count it. The practice server counts with it too. */
import { ToFixed } from "#records";

/** More than people type. What others have simply added up may end in 00000000001. */
const mostDecimals = 8;

function decimalsOf(value: number): number {
  const [digits = "", exponent = "0"] = String(value).split("e");
  return Math.max(0, (digits.split(".")[1] ?? "").length - Number(exponent));
}
const exactly = (value: number, decimals: number): number =>
  Number(value.toFixed(Math.min(mostDecimals, decimals))) || 0;

/** 0.1 and 0.2 are 0.3, and nothing is cut off. */
export function sum(...amounts: number[]): number {
  return exactly(
    amounts.reduce((total, amount) => total + amount, 0),
    Math.max(0, ...amounts.map(decimalsOf)),
  );
}

/** To the nearest hundredth. */
export const product = (a: number, b: number): number => ToFixed(exactly(a * b, decimalsOf(a) + decimalsOf(b)));

const withDecimals = (minimumFractionDigits: number, maximumFractionDigits: number): ((amount: number) => string) =>
  new Intl.NumberFormat("en-US", { minimumFractionDigits, maximumFractionDigits }).format;
/** At least two decimals, and all that people have typed. */
export const money = withDecimals(2, mostDecimals);
export const inHundredths = withDecimals(2, 2);
export const shortMoney = withDecimals(0, 2);

/** Without an amount a line doesn't count; 0 is one. */
export type Amount = readonly [currency: number | null, amount: number | null];
export type Total = readonly [currency: number, total: number];

/** By the currencies' ids. */
export function totalsOf(lines: readonly Amount[]): Total[] {
  const totals = new Map<number, number>();
  for (const [currency, amount] of lines) {
    if (currency && amount !== null) totals.set(currency, sum(totals.get(currency) ?? 0, amount));
  }
  return [...totals].sort(([a], [b]) => a - b);
}
