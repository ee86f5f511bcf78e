/** Functions for amounts, versions and bits, for third-party code, which knows them by the names at the end. */
import { ShowInfo } from "../../app/boxes.ts";
import { padWithZeros, ToFixedStr } from "../../core/numbers.ts";
import { escapeHtml } from "../../core/text.ts";

const nextIdAfter = (value: number, maximum: number): number => (value < maximum ? value + 1 : 1);

function toBinaryDigits(value: unknown): string | 0 {
  const wholeNumber = Number.parseInt(String(value), 10);
  return Number.isNaN(wholeNumber) ? 0 : wholeNumber.toString(2);
}

function formatVersion(version?: number): string | number | undefined {
  if (!version) return version;
  const [major, minor, build] = [version >>> 27, (version >>> 22) & 31, (version >>> 11) & 2047];
  return `${major}.${minor}.${build}-${padWithZeros(version & 2047, 4)}`;
}

function addThousandsSeparators(value: unknown, { bAddDecimals = true } = {}): unknown {
  const text = ToFixedStr(value);
  if (text === "") return value;
  const [whole = "", cents] = text.split(".");
  const groupedDigits = whole.replace(/\B(?=(\d{3})+$)/g, ",");
  return bAddDecimals ? `${groupedDigits}.${cents}` : groupedDigits;
}

const removeThousandsSeparators = (text?: string): string => (text ?? "").replaceAll(",", "");

const financialDigits = "零壹贰叁肆伍陆柒捌玖";

const chineseDigitUnits = ["仟", "佰", "拾", ""];

/** Writes four digits of an amount. Several zeros in a row become one. */
function writeFourDigitsInChinese(digits: string): string {
  const chineseDigits = Array.from(digits, (digit, place) =>
    digit === "0" ? "零" : financialDigits[Number(digit)]! + chineseDigitUnits[place],
  );
  return chineseDigits.join("").replace(/零+/g, "零").replace(/零$/, "");
}

function writeWholeAmountInChinese(whole: string): string {
  const paddedDigits = whole.padStart(12, "0");
  const chineseTextsOfDigitGroups = [paddedDigits.slice(0, 4), paddedDigits.slice(4, 8), paddedDigits.slice(8)].map(
    writeFourDigitsInChinese,
  );
  const [hundredMillions, tenThousands, ones] = chineseTextsOfDigitGroups as [string, string, string];
  const higherDigitsText = (hundredMillions && `${hundredMillions}亿`) + (tenThousands && `${tenThousands}万`);
  const zeroBetween = hundredMillions && !tenThousands && ones && !ones.startsWith("零") ? "零" : "";
  return (higherDigitsText + zeroBetween + ones).replace(/^零/, "");
}

/** Uses the characters for financial documents, which are hard to forge. */
function writeAmountInChinese(amount?: string | number | null): string {
  if (amount === "" || amount === null || amount === undefined) return "零";
  const [signed = "", decimals = ""] = String(amount).split(".");
  if (signed.length > 12) {
    ShowInfo("提示", `数据${escapeHtml(String(amount))}过大，无法处理！`);
    return "";
  }
  const integerPartText = writeWholeAmountInChinese(signed.replace("-", ""));
  const [tenth = "0", cent = "0"] = decimals;
  const tenthsText =
    tenth === "0" ? (cent !== "0" && integerPartText ? "零" : "") : `${financialDigits[Number(tenth)]}角`;
  const centsText = cent === "0" ? "整" : `${financialDigits[Number(cent)]}分`;
  const text = (integerPartText && `${integerPartText}元`) + tenthsText + centsText;
  return (signed.startsWith("-") ? "负" : "") + (text === "整" ? "零元整" : text);
}

export {
  addThousandsSeparators as GetMicrometerMoney,
  formatVersion as CalcVersionString,
  nextIdAfter as CalcNextValidId,
  removeThousandsSeparators as GetValueByMicrometerMoney,
  toBinaryDigits as ToBin,
  writeAmountInChinese as GetBigMoney,
};
