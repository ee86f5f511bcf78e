/** Functions for amounts, versions and bits, for third-party code. */
import { ShowInfo } from "../../app/boxes.ts";
import { padWithZeros, ToFixedStr } from "../../core/numbers.ts";
import { escapeHtml } from "../../core/text.ts";

/** Returns 1 after the maximum. */
export const CalcNextValidId = (value: number, maximum: number): number => (value < maximum ? value + 1 : 1);

/** Returns a number in binary digits. */
export function ToBin(value: unknown): string | 0 {
  const wholeNumber = Number.parseInt(String(value), 10);
  return Number.isNaN(wholeNumber) ? 0 : wholeNumber.toString(2);
}

/** Formats a version: "1.2.3-0004". The server sends its four parts in one number. */
export function CalcVersionString(version?: number): string | number | undefined {
  if (!version) return version;
  const [major, minor, build] = [version >>> 27, (version >>> 22) & 31, (version >>> 11) & 2047];
  return `${major}.${minor}.${build}-${padWithZeros(version & 2047, 4)}`;
}

/** Formats an amount: "1,234.50". */
export function GetMicrometerMoney(value: unknown, { bAddDecimals = true } = {}): unknown {
  const text = ToFixedStr(value);
  if (text === "") return value;
  const [whole = "", cents] = text.split(".");
  const groupedDigits = whole.replace(/\B(?=(\d{3})+$)/g, ",");
  return bAddDecimals ? `${groupedDigits}.${cents}` : groupedDigits;
}

/** Removes the commas of a formatted amount. */
export const GetValueByMicrometerMoney = (text?: string): string => (text ?? "").replaceAll(",", "");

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
export function GetBigMoney(amount?: string | number | null): string {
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
