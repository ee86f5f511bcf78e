/** Date functions with an option for third-party date pickers: it returns year, month and day as an object. */
import { FormatUTCDate, formatStoredDay } from "../../core/date-time.ts";

const formatForPicker = (day: string, { bForMobileDatePicker = false } = {}) => {
  if (day === "" || !bForMobileDatePicker) return day;
  const [year, month, date] = day.split("-").map((part) => (part.startsWith("0") ? part : Number(part)));
  return { year, month, day: date };
};

type PickerOptions = Parameters<typeof formatForPicker>[1];
export const pickerDateFunctions = {
  FormatUTCDate: (date: Date, options?: PickerOptions) => formatForPicker(FormatUTCDate(date), options),
  ReadDate: (time: Parameters<typeof formatStoredDay>[0], options?: PickerOptions) =>
    formatForPicker(formatStoredDay(time), options),
};
