/** Functions for texts and lists, for third-party code, which knows them by the names at the end. */
import { escapeHtml, IsEmpty } from "../../core/text.ts";

const isArray = (value: unknown): value is unknown[] => Array.isArray(value);

const removeNullAndUndefined = <T>(list: readonly (T | null | undefined)[]): T[] =>
  list.filter((member) => member !== undefined && member !== null);

const removeEmptyMembers = <T>(list?: readonly T[]): T[] => (list ?? []).filter((member) => !IsEmpty(member));

const isAllChinese = (text: string): boolean => /^[\u4e00-\u9fa5]+$/.test(text);

const getBuiltInTypeName = (value: unknown): string => Object.prototype.toString.call(value).slice(8, -1);

const isLastElement = (list: readonly unknown[], value: unknown): boolean =>
  list.length > 0 && list[list.length - 1] === value;

function encodeHtml(text: string, { bUseRegExp = false } = {}): string {
  return bUseRegExp ? escapeHtml(text).replaceAll(" ", "&nbsp;") : escapeHtml(text);
}

function findTextBetween(text: string, prefix = "", terminator?: string): string {
  const start = text === "" ? -1 : text.indexOf(prefix);
  if (start < 0) return "";
  const textBehindPrefix = text.slice(start + prefix.length);
  const end = terminator ? textBehindPrefix.indexOf(terminator) : -1;
  return end < 0 ? textBehindPrefix : textBehindPrefix.slice(0, end);
}

const swapTwoBytes = (value: number): number => ((value & 0xff) << 8) | ((value >> 8) & 0xff);

const reverseFourBytes = (value: number): number => (swapTwoBytes(value) << 16) | swapTwoBytes(value >>> 16);

export {
  encodeHtml as HtmlEncode,
  findTextBetween as RetriveHeaderVarible,
  getBuiltInTypeName as GetClassName,
  isAllChinese as AllIsChinese,
  isArray as IsArray,
  isLastElement as ExistsLast,
  removeEmptyMembers as GetNoneEmptyArray,
  removeNullAndUndefined as GetDensityArray,
  reverseFourBytes as Swap32,
  swapTwoBytes as Swap16,
};
