import { CConfig, type ConfigValue } from "./config.ts";
import { type DecimalOptions, ToFixedStr } from "./numbers.ts";

/** Returns a value for display, formatted by its stored type; "" if it is missing. */
export function readDisplayValue(
  tree: CConfig,
  name: string,
  options?: DecimalOptions,
): Exclude<ConfigValue, string[]> {
  if (!tree.IsValueExist("", name)) return "";
  const value = tree.ReadRawValue("", name)!;
  if (Array.isArray(value)) return value.find((member) => member !== "") ?? "";
  return tree.GetValueType("", name) === CConfig.TYPE_DOUBLE ? ToFixedStr(value, options) : value;
}

const textTypes: readonly number[] = [CConfig.TYPE_STRING, CConfig.TYPE_STRING_EXP, CConfig.TYPE_STRING_SET];

export function WriteValueByType(tree: CConfig, name: string, type: number, value: unknown, path = ""): void {
  if (type === CConfig.TYPE_BLOB) tree.WriteBlob(path, name, String(value));
  else if (type === CConfig.TYPE_DWORD) tree.WriteDWord(path, name, value);
  else if (type === CConfig.TYPE_QWORD) tree.WriteQWord(path, name, value);
  else if (type === CConfig.TYPE_DOUBLE) tree.WriteDouble(path, name, value);
  else if (type === CConfig.TYPE_BOOL) tree.WriteBool(path, name, value);
  else if (textTypes.includes(type)) tree.WriteString(path, name, value);
}

/** Copies a value with its type. Unlike `readDisplayValue`, it copies whole lists and doesn't round decimals. */
export function copyValue(from: CConfig, to: CConfig, name: string): void {
  const value = from.ReadRawValue("", name);
  if (value === undefined) return;
  if (Array.isArray(value)) to.WriteVStr("", name, value);
  else if (from.GetValueType("", name) === CConfig.TYPE_STRING_EXP) to.WriteString("", name, value, true);
  else WriteValueByType(to, name, from.GetValueType("", name), value);
}
