/** Functions under the names that they had in earlier versions. Third-party code uses them on `TOOLS` and `TOLM.STR`. */
export {
  dateTimeToMicroseconds as GetUTCSecondByDateTime,
  dayToMicroseconds as GetUTCSecond,
  formatStoredDay as ReadDate,
  formatStoredTime as ReadTime,
  oneDayMicroseconds as nOneDayMs,
  unsetTime as NOT_VALID_Number,
} from "../core/date-time.ts";
export { makePatternTest as CompileRule, setTextSortOrder as ResetCharcodeMap } from "../core/library.ts";
export { padWithZeros as AssignLength, roundDecimals as ToFixed } from "../core/numbers.ts";
export {
  addTooltip as FormatColumnQTip,
  colourText as MarkGridColumnBg,
  linkWebAddresses as ReplaceStrToURL,
  markupToPlainText as HtmlDecode,
  truncateText as OmitStr,
} from "../core/text.ts";
