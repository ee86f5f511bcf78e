/** Numbers as people type them; a unit of 60 shows minutes as hours. */

// more digits than anybody types, fewer than a division leaves
const rounded = (value: number): number => Number(value.toFixed(6));

/** "1,234.50" and "1,000" have thousands; "2,5" and "0,125" have decimals. */
function plainNumber(text: string): string {
  const typed = text.trim();
  return /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(typed) ? typed.replaceAll(",", "") : typed.replace(",", ".");
}

/** Nothing while the text is no number, or not yet. A value in smaller units is a whole number: 0.33 hours are 20 minutes. */
export function readTypedNumber(text: string, unit = 1): number | null {
  const plain = plainNumber(text);
  const value = plain === "" ? Number.NaN : Number(plain);
  if (!Number.isFinite(value)) return null;
  return unit === 1 ? rounded(value) : Math.round(rounded(value * unit));
}

/** For fields of whole numbers: decimals can't be typed into them. */
export const withoutDecimals = (text: string): string => text.replace(/\..*$/, "").replace(/,(?!\d{0,3}(,|$)).*$/, "");

export const typedNumber = (value: unknown, unit = 1): string =>
  value === null || value === "" ? "" : String(rounded(Number(value) / unit));
