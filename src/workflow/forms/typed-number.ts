/** Numbers as people type them; a unit of 60 shows minutes as hours. */
import { ToFixed } from "../../core/numbers.ts";

export interface NumberFormat {
  unit?: number;
  /** Digits behind the point, while the unit is 1. */
  decimals?: number | undefined;
}

// more digits than anybody types, fewer than a division leaves
const rounded = (value: number): number => Number(value.toFixed(6));

/** "1,234.50" and "1,000" have thousands; "2,5" and "0,125" have decimals. */
function plainNumber(text: string): string {
  const typed = text.trim();
  return /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(typed) ? typed.replaceAll(",", "") : typed.replace(",", ".");
}

/** Nothing while the text is no number, or not yet. 0.33 hours are 20 minutes: smaller units are whole. */
export function readTypedNumber(text: string, { unit = 1, decimals }: NumberFormat = {}): number | null {
  const plain = plainNumber(text);
  const value = plain === "" ? Number.NaN : Number(plain);
  if (!Number.isFinite(value)) return null;
  if (unit !== 1) return Math.round(rounded(value * unit));
  if (decimals === 0) return Math.trunc(value);
  return decimals ? ToFixed(value, decimals) : rounded(value);
}

/**
 * For a box of whole numbers, while people type: the point and the digits behind it don't appear.
 * Without its point alone, 2.5 would become 25.
 */
export function wholeNumberBox(): (text: string) => string {
  let whole: string | null = null;
  return (text) => {
    const isBehindPoint = whole !== null && text.length === whole.length + 1 && text.startsWith(whole);
    if (text.includes(".")) whole = text.slice(0, text.indexOf("."));
    else if (!isBehindPoint) whole = null;
    return whole ?? text;
  };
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
