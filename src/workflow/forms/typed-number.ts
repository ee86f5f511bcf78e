/** Parses and formats numbers in text fields. If `unit` is 60, minutes are shown as hours. */
import { roundDecimals } from "../../core/numbers.ts";

export interface NumberFormat {
  unit?: number;
  /** Digits after the decimal point, if the unit is 1. */
  decimals?: number | undefined;
}

/** Removes rounding errors of conversions between hours and minutes. */
const removeRoundingError = (value: number): number => Number(value.toFixed(6));
/** Larger numbers would lose digits. */
const maxTypedNumber = 1e15;

/** Replaces full-width digits and signs of Chinese keyboards, and other minus signs, which copied texts may have. */
const normalizeNumberCharacters = (text: string): string =>
  text
    .replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[。｡]/g, ".")
    .replace(/[‐‑‒–—−﹣]/g, "-")
    .trim();

/** Removes thousands separators ("1,234.50", "1,000"), and reads other commas as decimal points ("2,5", "0,125"). */
const normalizeDecimalPoint = (text: string): string =>
  /^[+-]?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(text) ? text.replaceAll(",", "") : text.replace(",", ".");

/**
 * Returns null for an empty text, and undefined if it isn't a valid number. With a unit the result is a whole number: 0.33
 * hours are 20 minutes.
 */
export function parseNumber(text: string, { unit = 1, decimals }: NumberFormat = {}): number | null | undefined {
  const normalizedText = normalizeDecimalPoint(normalizeNumberCharacters(text));
  if (normalizedText === "") return null;
  const value = /^[+-]?(\d+\.?\d*|\.\d+)$/.test(normalizedText) ? Number(normalizedText) : Number.NaN;
  if (!(Math.abs(value) < maxTypedNumber)) return undefined;
  if (unit !== 1) return Math.round(removeRoundingError(value * unit));
  if (decimals === 0) return Number.isInteger(value) ? value : undefined;
  return decimals ? roundDecimals(value, decimals) : value;
}

/** Returns the number with which a text such as "6.00 EUR" or "-¥1,200" begins, or null. */
export function readLeadingNumber(text: string): number | null {
  const textWithoutCurrency = normalizeNumberCharacters(text).replace(/^([+-]?)\p{Sc}\s*/u, "$1");
  const [, digits = "", exponent = ""] = /^([+-]?\.?\d[\d.,]*)(e[+-]\d+)?/.exec(textWithoutCurrency) ?? [];
  const number = parseNumber(digits) ?? null;
  return number && Number(`${number}${exponent}`);
}

/** Uses only as many digits as parsing needs to give the same amount again: 20 minutes are 0.33 hours. */
function divideByUnit(amount: number, unit: number): number {
  const exactAmount = amount / unit;
  const roundedAmounts = [0, 1, 2, 3, 4, 5].map((digits) => Number(exactAmount.toFixed(digits)));
  return (
    roundedAmounts.find((one) => Math.round(removeRoundingError(one * unit)) === amount) ??
    removeRoundingError(exactAmount)
  );
}

/** Digits after these are rounding errors of sums. */
export const maxShownDecimals = 8;
function formatAllDecimals(value: number): string {
  const roundedValue = Number(value.toFixed(maxShownDecimals));
  // not 1.2e-7
  const hasExponent = roundedValue !== 0 && Math.abs(roundedValue) < 1e-6;
  return hasExponent ? roundedValue.toFixed(maxShownDecimals).replace(/0+$/, "") : String(roundedValue);
}

export function formatNumber(value: unknown, { unit = 1, decimals }: NumberFormat = {}): string {
  if (value === null || value === "") return "";
  const amount = Number(value);
  if (unit !== 1) return String(divideByUnit(amount, unit));
  return decimals && amount !== 0 ? amount.toFixed(decimals) : formatAllDecimals(amount);
}
