/**
 * Reads values that may be stored in another type than expected: companies' schemes, third-party clients and earlier
 * versions have such values. `undefined` means that the value is missing or empty, or can't be converted.
 */
import { CConfig, type ConfigValue } from "./config.ts";

type Read<T> = (tree: CConfig, path: string, name: string) => T | undefined;

function defineRead<T extends ConfigValue>(
  expectedType: number,
  convert: (value: ConfigValue, storedType: number) => T | undefined,
): Read<T> {
  return (tree, path, name) => {
    const stored = tree.findValue(path, name);
    if (stored === undefined || stored.eType === expectedType) return stored?.mixValue as T | undefined;
    return convert(stored.mixValue, stored.eType);
  };
}

function toNumber(value: ConfigValue): number | undefined {
  const number = typeof value === "boolean" ? Number(value) : Number(String(value).trim() || Number.NaN);
  return Number.isNaN(number) ? undefined : number;
}

export const readText: Read<string> = defineRead(CConfig.TYPE_STRING, String);
export const readTexts: Read<string[]> = defineRead(CConfig.TYPE_STRING_SET, (value) =>
  value === "" ? undefined : [String(value)],
);
export const readBool: Read<boolean> = defineRead(CConfig.TYPE_BOOL, (value) =>
  String(value) === "" ? undefined : /^([ty]|[-\d.]*[1-9])/i.test(String(value)),
);
/** Numbers below 0 are stored as large numbers. */
export const readDWord: Read<number> = defineRead(CConfig.TYPE_DWORD, toNumber);
export const readNumber: Read<number> = defineRead(CConfig.TYPE_DOUBLE, (value, storedType) =>
  storedType === CConfig.TYPE_DWORD ? CConfig.DWordToSigned(value as number) : toNumber(value),
);
/** Returns a 64-bit number, or a text that begins with a number, such as a day. */
export const readQWord: Read<string> = defineRead(CConfig.TYPE_QWORD, (value) =>
  /^\s*[+-]?\d/.test(String(value)) ? String(value).trim() : undefined,
);
