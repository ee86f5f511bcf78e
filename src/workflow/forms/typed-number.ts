/** Numbers as people type them; a unit of 60 shows minutes as hours. */

// more digits than anybody types, fewer than a division leaves
const rounded = (value: number): number => Number(value.toFixed(6));

/** Nothing while the text is no number, or not yet. */
export function readTypedNumber(text: string, unit = 1): number | null {
  const plain = text.trim().replace(",", ".");
  const value = plain === "" ? Number.NaN : Number(plain);
  return Number.isFinite(value) ? rounded(value * unit) : null;
}

export const typedNumber = (value: unknown, unit = 1): string =>
  value === null || value === "" ? "" : String(rounded(Number(value) / unit));
