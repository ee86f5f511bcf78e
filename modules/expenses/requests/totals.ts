/** What a request comes to in each currency. */
import type { Field } from "#forms";

function decimalsOf(value: number): number {
  const [digits = "", exponent = "0"] = String(value).split("e");
  return Math.max(0, (digits.split(".")[1] ?? "").length - Number(exponent));
}

/** As people add: 0.1 and 0.2 are 0.3, and nothing is cut off. */
export function sum(...amounts: number[]): number {
  const decimals = Math.min(100, Math.max(0, ...amounts.map(decimalsOf)));
  return Number(amounts.reduce((total, amount) => total + amount, 0).toFixed(decimals));
}

const format = new Intl.NumberFormat("en-US", { minimumFractionDigits: 2, maximumFractionDigits: 20 });
/** At least two decimals, and all that there are. */
export const money = (amount: number): string => format.format(amount);

type Amount = [currency: number | null, amount: number | null];
type Total = [currency: number, total: number];

/** By the currencies' ids; one without an amount comes to 0. */
export function totalsOf(lines: readonly Amount[]): Total[] {
  const totals = new Map<number, number>();
  for (const [currency, amount] of lines) {
    if (currency) totals.set(currency, sum(totals.get(currency) ?? 0, amount ?? 0));
  }
  return [...totals].sort(([a], [b]) => a - b);
}

interface TotalRow {
  readonly Currency: Field<number | null>;
  readonly Subtotal: Field<number | null>;
}
interface TotalRows<R extends TotalRow> {
  readonly present: boolean;
  readonly items: readonly R[];
  set(rows: { Currency: number; Subtotal: number }[]): void;
}

/**
 * The totals follow the lines. What people type beside a total goes when the lines come to something else; what was
 * stored stays with its currency when the request opens.
 */
export function followLines<R extends TotalRow>(
  totals: TotalRows<R>,
  part: keyof R,
  lines: () => Amount[],
): () => void {
  const follow = () => {
    const found = totalsOf(lines());
    const shown = totals.items.map(({ Currency, Subtotal }): Total => [Currency.value ?? 0, Subtotal.value ?? 0]);
    if (!totals.present || String(found) === String(shown)) return;
    totals.set(found.map(([Currency, Subtotal]) => ({ Currency, Subtotal })));
  };
  const typed = new Map(totals.items.map((row) => [row.Currency.value, (row[part] as Field).value]));
  follow();
  for (const row of totals.items) {
    const value = typed.get(row.Currency.value);
    if (value !== undefined) (row[part] as Field).value = value;
  }
  return follow;
}
