/** A working-time rule with its week, holidays and punch windows. */
import { mapColumn, bool, type Column, double, dword, fullRecord, key, nested, rows, text, withRights } from "#records";
import { clock, scheduleRule } from "./records.ts";

type WeekDay = [day: string, begin: string, breakBegin: string, breakEnd: string, end: string];
type StoredHoliday = [key: string, period: number, payRate: number, isWorkingTime: boolean, remarks: string];
/** The workday itself stands behind the holidays, for its pay rate. */
type Holiday = [
  key: string | number,
  period: number | string,
  payRate: number,
  isWorkingTime: boolean,
  remarks: string,
  sequence?: number,
  isWorkday?: boolean,
];
/** As the desktop's editor has them. */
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

type Window = { nMaxForward?: number | ""; iBeforeHoliday?: Window };
const isSet = ({ nMaxForward }: Window = {}): boolean => nMaxForward !== undefined && nMaxForward !== "";

/** Not sent while the editor's first value is empty; one that lies within another goes by its own. */
const punchWindow: typeof nested = (path, columns) => {
  const all = nested(path, columns);
  const inner = nested(path, { iBeforeHoliday: (columns as Record<string, Column<unknown>>).iBeforeHoliday! });
  return {
    ...all,
    write(tree, values, server) {
      const given = values as Window;
      if (isSet(given)) all.write(tree, values, server);
      else if (isSet(given.iBeforeHoliday)) inner.write(tree, given as never, server);
    },
  };
};

const wholeRule = fullRecord({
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

export class CSchdRule extends withRights(wholeRule, {
  Basic: "#hr.am.schdrule.basic.",
  Cust: "#hr.am.schdrule.cust.",
  Further: "#hr.am.schdrule.further.",
}) {}
