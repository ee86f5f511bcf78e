/**
 * Formats amounts and ids as text and rounds amounts. Rounding moves the decimal point to the
 * right, rounds to a whole number and moves the point back. The moves edit the number's text,
 * because 2.01 * 100 is slightly less than 201 and would be rounded down to 200.
 */
export interface DecimalOptions {
  /** false rounds down. */
  bRound?: boolean;
  /** 1 writes one decimal instead of two. Other numbers have no effect. */
  nDigit?: number;
  /** Leaves out decimals that are 0. */
  bAuto?: boolean;
}

/** Multiplies by a power of ten without rounding errors: 2.01 becomes exactly 201. */
function shiftDecimalPoint(value: number, places: number): number {
  // Very small or large numbers already have an exponent in their text: 1e-7 gives the digits 1
  // and the exponent -7, to which the places are added.
  const [digits, exponent = "0"] = String(value).split("e");
  return Number(`${digits}e${Number(exponent) + places}`);
}

function countDecimals(hundredths: number): number {
  if (hundredths % 100 === 0) return 0;
  return hundredths % 10 === 0 ? 1 : 2;
}

export function ToFixedStr(value: unknown, { bRound = true, nDigit, bAuto }: DecimalOptions = {}): string {
  if (value === "" || value === null || value === undefined) return "";
  const amount = Number(value);
  if (Number.isNaN(amount)) return "";
  if (!Number.isFinite(amount)) return String(amount);
  const roundToWhole = bRound ? Math.round : Math.floor;
  const scaleAndRound = (places: number) => roundToWhole(shiftDecimalPoint(amount, places));
  // An nDigit of 1 takes precedence over bAuto. Decimals are counted after rounding: 1.999 becomes
  // 200 hundredths, which need none, so the result is "2".
  const decimalPlaces = nDigit === 1 ? 1 : bAuto ? countDecimals(scaleAndRound(2)) : 2;
  return (shiftDecimalPoint(scaleAndRound(decimalPlaces), -decimalPlaces) || 0).toFixed(decimalPlaces);
}

export function roundDecimals(value: unknown, decimals?: number): number {
  const decimalPlaces = decimals || 2;
  return shiftDecimalPoint(Math.round(shiftDecimalPoint(Number(value) || 0, decimalPlaces)), -decimalPlaces);
}

export function FormatBigId(id: string | number, separator = "-"): string {
  const idText = String(id);
  const digitGroups: string[] = [];
  let groupStart = 0;
  // The last group keeps the remaining four to seven characters: "1234567890" becomes
  // "1234-567890".
  for (; idText.length - groupStart >= 8; groupStart += 4) digitGroups.push(idText.slice(groupStart, groupStart + 4));
  return [...digitGroups, idText.slice(groupStart)].join(separator);
}

export const padWithZeros = (value: unknown, length: number): string => String(value).padStart(length, "0");
