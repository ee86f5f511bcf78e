/** A schedule rule: working hours for each day of the week, holidays, and the times at which employees may punch. */
import {
  bool,
  type Column,
  defineFullRecord,
  double,
  dword,
  key,
  mapColumn,
  nested,
  rows,
  text,
  withRights,
} from "#records";
import { scheduleRuleColumns, timeOfDayColumn } from "./records.ts";

type WeekDaySchedule = [day: string, begin: string, breakBegin: string, breakEnd: string, end: string];
type StoredHoliday = [key: string, period: number, payRate: number, isWorkingTime: boolean, remarks: string];
/** A row of the editor's list. The list ends with the ordinary workday and its pay rate, which isn't saved as a holiday. */
export type HolidayRow = [
  key: string | number,
  period: number | string,
  payRate: number,
  isWorkingTime: boolean,
  remarks: string,
  sequence?: number,
  isWorkday?: boolean,
];
/** Rows as the desktop's editor sets them. */
interface EditedWeekDay {
  WeekDay: number | string;
  BeginofDay: string;
  BeginofBreak: string;
  EndofBreak: string;
  EndofDay: string;
}
interface EditedHoliday {
  TimdPeriod: number;
  OvertimePayRate: number;
  IncludedInWorkingHours: boolean;
  Remarks: string;
}

/**
 * Loaded rows are already arrays and are written back as they are. The list may also hold the
 * desktop editor's objects, whose values are put into the order of the columns given to `rows`.
 */
const weekScheduleColumn: Column<(WeekDaySchedule | EditedWeekDay)[]> = mapColumn(
  rows(
    "Schedule",
    [
      key(),
      timeOfDayColumn("Begin of Day"),
      timeOfDayColumn("Begin of Break"),
      timeOfDayColumn("End of Break"),
      timeOfDayColumn("End of Day"),
    ],
    "index",
  ),
  (days) => days as WeekDaySchedule[],
  (days: (WeekDaySchedule | EditedWeekDay)[]) =>
    days.map((one): WeekDaySchedule => {
      if (Array.isArray(one)) return one;
      // `WeekDay` may be a number but the key is text, so 1 becomes "1" and the row is saved under
      // that day.
      return [String(one.WeekDay), one.BeginofDay, one.BeginofBreak, one.EndofBreak, one.EndofDay];
    }),
);

/**
 * Reading adds a sequence to each holiday. It starts at 2 because ScheduleRuleForEditor gives 1 to
 * the workday row that it appends, so the third holiday, at index 2, gets 4. Writing drops array
 * rows whose seventh cell is true; without this the workday would be saved as one more holiday.
 */
const holidaysColumn: Column<(HolidayRow | EditedHoliday)[]> = mapColumn(
  rows(
    "Holidays",
    [key(), dword("Timd Period"), double("Overtime pay rate"), bool("Included in working hours"), text("Remarks")],
    2,
  ),
  (list) => list.map((holiday, index): HolidayRow => [...holiday, index + 2]),
  (list: (HolidayRow | EditedHoliday)[]) =>
    list
      .filter((one) => !Array.isArray(one) || !one[6])
      .map((one): StoredHoliday => {
        // Cuts off the sequence and the workday flag, because the table has no columns for them.
        if (Array.isArray(one)) return one.slice(0, 5) as StoredHoliday;
        return ["", one.TimdPeriod, one.OvertimePayRate, one.IncludedInWorkingHours, one.Remarks];
      }),
);

type PunchTimeWindow = { nMaxForward?: number | ""; iBeforeHoliday?: PunchTimeWindow };
/**
 * 0 counts as set, while undefined and "" don't. The default `{}` lets a record without
 * `iBeforeHoliday` be checked in the same way.
 */
const isPunchTimeWindowSet = ({ nMaxForward }: PunchTimeWindow = {}): boolean =>
  nMaxForward !== undefined && nMaxForward !== "";

/**
 * A nested record that is sent only if its `nMaxForward` is set. The record `iBeforeHoliday` in it has its own `nMaxForward`,
 * so it may be sent alone.
 */
const makePunchTimeWindowColumn: typeof nested = (path, columns) => {
  const punchTimeWindowColumn = nested(path, columns);
  // Has the same path but knows only the inner record, so writing it leaves out the outer values.
  // Start Work and Before Holiday have no `iBeforeHoliday` column; `write` uses this column only
  // if the values contain that record with its `nMaxForward` set.
  const dayBeforeHolidayColumn = nested(path, {
    iBeforeHoliday: (columns as Record<string, Column<unknown>>).iBeforeHoliday!,
  });
  return {
    ...punchTimeWindowColumn,
    write(tree, values, server) {
      const punchTimeWindow = values as PunchTimeWindow;
      // Writes the inner record too, if there is one. That record's column is made by this same
      // function, so it applies the check again to its own `nMaxForward`.
      if (isPunchTimeWindowSet(punchTimeWindow)) punchTimeWindowColumn.write(tree, values, server);
      else if (isPunchTimeWindowSet(punchTimeWindow.iBeforeHoliday))
        dayBeforeHolidayColumn.write(tree, { iBeforeHoliday: punchTimeWindow.iBeforeHoliday }, server);
    },
  };
};

/**
 * The workday's pay rate is saved from `iWorkday` alone. The workday row in `gHolidays` is a copy
 * for display, and changing the copy doesn't change what is sent.
 */
const scheduleRuleRecord = defineFullRecord({
  ...scheduleRuleColumns,
  gSchedule: weekScheduleColumn,
  gHolidays: holidaysColumn,
  iPunchRule: nested("Punch Rule", {
    iStartWork: makePunchTimeWindowColumn("Start Work", {
      nMaxForward: dword("Max. Forward"),
      nMaxBackward: dword("Max. Backward"),
      nMaxLate: dword("Max. Late"),
    }),
    iStopWork: makePunchTimeWindowColumn("Stop Work", {
      nMaxEarly: dword("Max. Early"),
      nMaxForward: dword("Max. Forward"),
      nMaxBackward: dword("Max. Backward"),
      iBeforeHoliday: makePunchTimeWindowColumn("Before Holiday", {
        nMaxEarly: dword("Max. Early"),
        nMaxForward: dword("Max. Forward"),
      }),
    }),
  }),
  iWorkday: nested("Workday", { nOvertimePayRate: double("Overtime pay rate", 1) }),
});

export class CSchdRule extends withRights(scheduleRuleRecord, {
  Basic: "#hr.am.schdrule.basic.",
  Cust: "#hr.am.schdrule.cust.",
  Further: "#hr.am.schdrule.further.",
}) {}
