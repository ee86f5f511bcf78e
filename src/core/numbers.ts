/** Money, hours, ids and versions as texts. */

export interface FixedOptions {
  bRound?: boolean;
  nDigit?: number;
  bAuto?: boolean;
}

/** Moves the decimal point in the number's own digits, so that 2.01 has exactly 201 hundredths. */
function shiftPoint(value: number, places: number): number {
  const [digits, exponent = "0"] = String(value).split("e");
  return Number(`${digits}e${Number(exponent) + places}`);
}

function decimalsOf(hundredths: number): number {
  if (hundredths % 100 === 0) return 0;
  return hundredths % 10 === 0 ? 1 : 2;
}

export function ToFixedStr(value: unknown, { bRound = true, nDigit, bAuto }: FixedOptions = {}): string {
  if (value === "" || value === null || value === undefined) return "";
  const amount = Number(value);
  if (Number.isNaN(amount)) return "";
  if (!Number.isFinite(amount)) return String(amount);
  const toWhole = bRound ? Math.round : Math.floor;
  const inUnits = (places: number) => toWhole(shiftPoint(amount, places));
  const places = nDigit === 1 ? 1 : bAuto ? decimalsOf(inUnits(2)) : 2;
  return (shiftPoint(inUnits(places), -places) || 0).toFixed(places);
}

export function ToFixed(value: unknown, decimals?: number): number {
  const places = decimals || 2;
  return shiftPoint(Math.round(shiftPoint(Number(value) || 0, places)), -places);
}

export function FormatBigId(id: string | number, separator = "-"): string {
  const text = String(id);
  const groups: string[] = [];
  let start = 0;
  for (; text.length - start >= 8; start += 4) groups.push(text.slice(start, start + 4));
  return [...groups, text.slice(start)].join(separator);
}

export const AssignLength = (value: unknown, length: number): string => String(value).padStart(length, "0");
export const CalcNextValidId = (value: number, maximum: number): number => (value < maximum ? value + 1 : 1);

export function ToBin(value: unknown): string | 0 {
  const whole = Number.parseInt(String(value), 10);
  return Number.isNaN(whole) ? 0 : whole.toString(2);
}

export function CalcVersionString(version?: number): string | number | undefined {
  if (!version) return version;
  const [major, minor, build] = [version >>> 27, (version >>> 22) & 31, (version >>> 11) & 2047];
  return `${major}.${minor}.${build}-${AssignLength(version & 2047, 4)}`;
}

export function GetMicrometerMoney(value: unknown, { bAddDecimals = true } = {}): unknown {
  const text = ToFixedStr(value);
  if (text === "") return value;
  const [whole = "", cents] = text.split(".");
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",");
  return bAddDecimals ? `${grouped}.${cents}` : grouped;
}

export const GetValueByMicrometerMoney = (text?: string): string => (text ?? "").replaceAll(",", "");

const bigDigits = "零壹贰叁肆伍陆柒捌玖";
const placeUnits = ["仟", "佰", "拾", ""];

/** Four digits of an amount; a run of zeros between digits shows as one. */
function bigGroup(digits: string): string {
  const text = Array.from(digits, (digit, place) =>
    digit === "0" ? "零" : bigDigits[Number(digit)]! + placeUnits[place],
  );
  return text.join("").replace(/零+/g, "零").replace(/零$/, "");
}

function bigWhole(whole: string): string {
  const padded = whole.padStart(12, "0");
  const groups = [padded.slice(0, 4), padded.slice(4, 8), padded.slice(8)].map(bigGroup);
  const [hundredMillions, tenThousands, ones] = groups as [string, string, string];
  const text = (hundredMillions && `${hundredMillions}亿`) + (tenThousands && `${tenThousands}万`);
  const gap = hundredMillions && !tenThousands && ones && !ones.startsWith("零") ? "零" : "";
  return (text + gap + ones).replace(/^零/, "");
}

/** The upper-case form of financial documents; `tooLong` tells the user when the amount has too many digits. */
export function GetBigMoney(
  amount: string | number | null | undefined,
  tooLong?: (title: string, text: string) => void,
): string {
  if (amount === "" || amount === null || amount === undefined) return "零";
  const [signed = "", decimals = ""] = String(amount).split(".");
  if (signed.length > 12) {
    tooLong?.("提示", `数据${amount}过大，无法处理！`);
    return "";
  }
  const whole = bigWhole(signed.replace("-", ""));
  const [tenth, cent] = decimals.padEnd(2, "0") as unknown as [string, string];
  const tenths = tenth === "0" ? (cent !== "0" && whole ? "零" : "") : `${bigDigits[Number(tenth)]}角`;
  const cents = cent === "0" ? "整" : `${bigDigits[Number(cent)]}分`;
  const text = (whole && `${whole}元`) + tenths + cents;
  return (signed.startsWith("-") ? "负" : "") + (text === "整" ? "零元整" : text);
}
