/** Date functions with an option for third-party date pickers: it returns year, month and day as an object. */
import { FormatUTCDate, ReadDate } from "../../core/date-time.ts";

const shown = (day: string, { bForMobileDatePicker = false } = {}) => {
  if (day === "" || !bForMobileDatePicker) return day;
  const [year, month, date] = day.split("-").map((part) => (part.startsWith("0") ? part : Number(part)));
  return { year, month, day: date };
};

type Options = Parameters<typeof shown>[1];
export const forPickers = {
  FormatUTCDate: (date: Date, o?: Options) => shown(FormatUTCDate(date), o),
  ReadDate: (time: Parameters<typeof ReadDate>[0], o?: Options) => shown(ReadDate(time), o),
};
