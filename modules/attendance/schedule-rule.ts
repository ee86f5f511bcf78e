/** A schedule rule: working hours for each day of the week, holidays, and the times at which employees may punch. */
import { bool, type Column, double, dword, fullRecord, key, mapColumn, nested, rows, text, withRights } from "#records";
import { clock, scheduleRule } from "./records.ts";

type WeekDay = [day: string, begin: string, breakBegin: string, breakEnd: string, end: string];
type StoredHoliday = [key: string, period: number, payRate: number, isWorkingTime: boolean, remarks: string];
/** A row of the editor's list. The list ends with the ordinary workday and its pay rate, which isn't saved as a holiday. */
type Holiday = [
  key: string | number,
  period: number | string,
  payRate: number,
  isWorkingTime: boolean,
  remarks: string,
  sequence?: number,
  isWorkday?: boolean,
];
/** Rows as the desktop's editor sets them. */
interface EditedDay {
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

const week: Column<(WeekDay | EditedDay)[]> = mapColumn(
  rows(
    "Schedule",
    [key(), clock("Begin of Day"), clock("Begin of Break"), clock("End of Break"), clock("End of Day")],
    "index",
  ),
  (days) => days as WeekDay[],
  (days: (WeekDay | EditedDay)[]) =>
    days.map((one): WeekDay => {
      if (Array.isArray(one)) return one;
      return [String(one.WeekDay), one.BeginofDay, one.BeginofBreak, one.EndofBreak, one.EndofDay];
    }),
);

const holidays: Column<(Holiday | EditedHoliday)[]> = mapColumn(
  rows(
    "Holidays",
    [key(), dword("Timd Period"), double("Overtime pay rate"), bool("Included in working hours"), text("Remarks")],
    2,
  ),
  (list) => list.map((holiday, index): Holiday => [...holiday, index + 2]),
  (list: (Holiday | EditedHoliday)[]) =>
    list
      .filter((one) => !Array.isArray(one) || !one[6])
      .map((one): StoredHoliday => {
        if (Array.isArray(one)) return one.slice(0, 5) as unknown as StoredHoliday;
        return ["", one.TimdPeriod, one.OvertimePayRate, one.IncludedInWorkingHours, one.Remarks];
      }),
);

type PunchWindow = { nMaxForward?: number | ""; iBeforeHoliday?: PunchWindow };
const isSet = ({ nMaxForward }: PunchWindow = {}): boolean => nMaxForward !== undefined && nMaxForward !== "";

/**
 * A nested record that is sent only if its `nMaxForward` is set. The record `iBeforeHoliday` in it has its own `nMaxForward`,
 * so it may be sent alone.
 */
const punchWindow: typeof nested = (path, columns) => {
  const all = nested(path, columns);
  const inner = nested(path, { iBeforeHoliday: (columns as Record<string, Column<unknown>>).iBeforeHoliday! });
  return {
    ...all,
    write(tree, values, server) {
      const given = values as PunchWindow;
      if (isSet(given)) all.write(tree, values, server);
      else if (isSet(given.iBeforeHoliday)) inner.write(tree, given as never, server);
    },
  };
};

const fullRule = fullRecord({
  ...scheduleRule,
  gSchedule: week,
  gHolidays: holidays,
  iPunchRule: nested("Punch Rule", {
    iStartWork: punchWindow("Start Work", {
      nMaxForward: dword("Max. Forward"),
      nMaxBackward: dword("Max. Backward"),
      nMaxLate: dword("Max. Late"),
    }),
    iStopWork: punchWindow("Stop Work", {
      nMaxEarly: dword("Max. Early"),
      nMaxForward: dword("Max. Forward"),
      nMaxBackward: dword("Max. Backward"),
      iBeforeHoliday: punchWindow("Before Holiday", {
        nMaxEarly: dword("Max. Early"),
        nMaxForward: dword("Max. Forward"),
      }),
    }),
  }),
  iWorkday: nested("Workday", { nOvertimePayRate: double("Overtime pay rate", 1) }),
});

export class CSchdRule extends withRights(fullRule, {
  Basic: "#hr.am.schdrule.basic.",
  Cust: "#hr.am.schdrule.cust.",
  Further: "#hr.am.schdrule.further.",
}) {}
