/** Functions for texts and lists, for third-party code. */
import { escapeHtml, IsEmpty, linkWebAddresses } from "../../core/text.ts";

export const IsArray = (value: unknown): value is unknown[] => Array.isArray(value);

/** Returns the list without null and undefined. */
export const GetDensityArray = <T>(list: readonly (T | null | undefined)[]): T[] =>
  list.filter((member) => member !== undefined && member !== null);

/** Returns the list without empty members. */
export const GetNoneEmptyArray = <T>(list?: readonly T[]): T[] => (list ?? []).filter((member) => !IsEmpty(member));

export const AllIsChinese = (text: string): boolean => /^[\u4e00-\u9fa5]+$/.test(text);

/** Returns the name of a built-in type, such as "Array" or "Date". */
export const GetClassName = (value: unknown): string => Object.prototype.toString.call(value).slice(8, -1);

/** True if `value` is the last member. */
export const ExistsLast = (list: readonly unknown[], value: unknown): boolean =>
  list.length > 0 && list[list.length - 1] === value;

export function HtmlEncode(text: string, { bUseRegExp = false } = {}): string {
  return bUseRegExp ? escapeHtml(text).replaceAll(" ", "&nbsp;") : escapeHtml(text);
}

/** Returns markup with links for its web addresses. Everything else stays as it is. */
export const ReplaceStrToURL = (markup?: string | null): string => linkWebAddresses(markup, (part) => part);

/** Returns the text between `prefix` and `terminator`. */
export function RetriveHeaderVarible(text: string, prefix = "", terminator?: string): string {
  const start = text === "" ? -1 : text.indexOf(prefix);
  if (start < 0) return "";
  const textBehindPrefix = text.slice(start + prefix.length);
  const end = terminator ? textBehindPrefix.indexOf(terminator) : -1;
  return end < 0 ? textBehindPrefix : textBehindPrefix.slice(0, end);
}

/** Swaps the bytes of a 16-bit number. */
export const Swap16 = (value: number): number => ((value & 0xff) << 8) | ((value >> 8) & 0xff);

/** Reverses the bytes of a 32-bit number. */
export const Swap32 = (value: number): number => (Swap16(value) << 16) | Swap16(value >>> 16);
