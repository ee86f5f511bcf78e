/** Numbers as people type them; a unit of 60 shows minutes as hours. */
import { ToFixed } from "../../core/numbers.ts";

export interface NumberFormat {
  unit?: number;
  /** Digits behind the point, while the unit is 1. */
  decimals?: number | undefined;
}

// more digits than anybody types, fewer than a division leaves
const rounded = (value: number): number => Number(value.toFixed(6));
/** From here on a number loses digits. */
const most = 1e15;

/** Chinese keyboards have digits, points and signs as wide as a character; copied texts have minus signs of their own. */
const plainSigns = (text: string): string =>
  text
    .replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[。｡]/g, ".")
    .replace(/[‐‑‒–—−﹣]/g, "-")
    .trim();

/** "1,234.50" and "1,000" have thousands; "2,5" and "0,125" have decimals. */
const withPoint = (text: string): string =>
  /^[+-]?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(text) ? text.replaceAll(",", "") : text.replace(",", ".");

/**
 * Null for an empty text, undefined for one that is no such number: nobody meant another one.
 * 0.33 hours are 20 minutes: smaller units are whole.
 */
export function readTypedNumber(text: string, { unit = 1, decimals }: NumberFormat = {}): number | null | undefined {
  const plain = withPoint(plainSigns(text));
  if (plain === "") return null;
  const value = /^[+-]?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : Number.NaN;
  if (!(Math.abs(value) < most)) return undefined;
  if (unit !== 1) return Math.round(rounded(value * unit));
  if (decimals === 0) return Number.isInteger(value) ? value : undefined;
  return decimals ? ToFixed(value, decimals) : rounded(value);
}

/** With the fewest digits that are read as the same: 20 minutes are 0.33 hours. */
function inUnits(amount: number, unit: number): number {
  const exact = amount / unit;
  const shorter = [0, 1, 2, 3, 4, 5].map((digits) => Number(exact.toFixed(digits)));
  return shorter.find((one) => Math.round(rounded(one * unit)) === amount) ?? rounded(exact);
}

export function typedNumber(value: unknown, { unit = 1, decimals }: NumberFormat = {}): string {
  if (value === null || value === "") return "";
  const amount = Number(value);
  if (unit !== 1) return String(inUnits(amount, unit));
  return decimals && amount !== 0 ? amount.toFixed(decimals) : String(rounded(amount));
}
