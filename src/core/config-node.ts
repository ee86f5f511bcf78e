/** BLOBs are strings with one byte per character. */
export type ConfigValue = string | number | boolean | string[];

export interface StoredValue {
  eType: number;
  mixValue: ConfigValue;
  stNameWithCase: string;
}

/**
 * Object without a prototype. Loops get integer names first, in ascending order, and then other names in order of
 * addition.
 */
export type Dictionary<T> = Record<string, T>;

export interface KeyNode {
  stNameWithCase: string;
  tblSubkeys: Dictionary<KeyNode>;
  tblValues: Dictionary<StoredValue>;
}

/** Codes of the value types. The names are also used in INI, JSON and CSV texts. */
export const valueTypeCodes = {
  STRING: 1,
  STRING_EXP: 2,
  BLOB: 3,
  DWORD: 4,
  QWORD: 5,
  STRING_SET: 6,
  FLOAT: 7,
  BOOL: 8,
};
const typeNames = Object.keys(valueTypeCodes);

/**
 * Constructor for objects without inherited members. JavaScript engines read them faster than `Object.create(null)`.
 */
function PrototypelessObject() {}
PrototypelessObject.prototype = Object.create(null);

export function makeDictionary<T>(): Dictionary<T> {
  return new (PrototypelessObject as unknown as new () => Dictionary<T>)();
}

export function makeNode(name: string): KeyNode {
  return { stNameWithCase: name, tblSubkeys: makeDictionary(), tblValues: makeDictionary() };
}

export const typeNameOf = (code: number): string => typeNames[code - 1] ?? "unknown";

const digitPatterns: Record<number, RegExp> = {
  2: /^[+-]?[01]+/,
  8: /^[+-]?[0-7]+/,
  16: /^[+-]?[\da-f]+/i,
};

function parseLeadingDigits(text: string, radix: 2 | 8 | 16): number | undefined {
  const digitsMatch = digitPatterns[radix]!.exec(text);
  return digitsMatch ? Number.parseInt(digitsMatch[0], radix) : undefined;
}

/** Parses the integer at the start of a text: decimal, hexadecimal (0x or x), binary (0b or b) or octal (0). */
function parseLeadingInteger(text: string): number | undefined {
  if (text === "0") return 0;
  if (/^[+\-1-9]/.test(text)) {
    const parsedNumber = Number.parseInt(text, 10);
    return Number.isNaN(parsedNumber) ? undefined : parsedNumber;
  }
  const radixPrefix = /^0?([xb])/i.exec(text);
  if (radixPrefix) return parseLeadingDigits(text.slice(radixPrefix[0].length), /x/i.test(radixPrefix[1]!) ? 16 : 2);
  return text.startsWith("0") ? parseLeadingDigits(text.slice(1), 8) : undefined;
}

export function toDWord(value: unknown): number {
  if (typeof value === "number") return value;
  if (typeof value === "string") return parseLeadingInteger(value.replace(/^[ \t\r\n]+/, "")) ?? 0;
  return value === true ? 1 : 0;
}

export function toQWordText(value: unknown): string {
  if (typeof value === "number") return String(value);
  if (typeof value !== "string") return value === true ? "1" : "0";
  if (/^(0|[1-9]\d*)$/.test(value)) return value;
  const trimmedText = value.replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, "");
  return parseLeadingInteger(trimmedText) === undefined ? "0" : trimmedText;
}

export function toDouble(value: unknown): number {
  if (typeof value === "number") return value;
  if (typeof value === "string") return Number.parseFloat(value) || 0;
  return value === true ? 1 : 0;
}

export function toBool(value: unknown): boolean {
  if (typeof value === "string") return /^[ty]/i.test(value);
  return typeof value === "number" ? value !== 0 : value === true;
}

export function toTextList(value: unknown): string[] {
  if (Array.isArray(value)) return value.map(String);
  return typeof value === "string" ? [value] : [];
}

/** Decodes pairs of hexadecimal digits; other characters between the pairs are skipped. */
export function hexToBinaryString(text: string): string {
  let binaryString = "";
  for (let index = 0; index < text.length - 1; index += 1) {
    if (!/[\da-f]/i.test(text[index]!)) continue;
    binaryString += String.fromCharCode(Number.parseInt(text.slice(index, index + 2), 16));
    index += 1;
  }
  return binaryString;
}

export function binaryStringToHex(bytes: string, bUpper = true, separator: unknown = " "): string {
  const hexPairs = Array.from({ length: bytes.length }, (_, index) => {
    const hexPair = (bytes.charCodeAt(index) & 0xff).toString(16).padStart(2, "0");
    return bUpper ? hexPair.toUpperCase() : hexPair;
  });
  return hexPairs.join(typeof separator === "string" ? separator : " ");
}
