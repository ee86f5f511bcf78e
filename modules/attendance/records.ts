/** What the module's tables and sections hold. The practice server uses it too. */
import { as, bool, dword, fullRecord, key, listRow, nested, rows, signed, text } from "#records";

/** A working-time rule; the day's length is in hours. */
const rule = {
  stName: text("Name"),
  stDesc: text("Desc"),
  nDayLen: as(
    dword("DayLen"),
    (minutes) => minutes / 60,
    (hours) => Math.round(hours * 60),
  ),
};
export class CPartSchdRule extends listRow(rule) {}
export class CSchdRule extends fullRecord(rule) {}

const vacationType = {
  stName: text("Name"),
  stDesc: text("Desc"),
  bHidden: bool("Hidden"),
  /** The type that must be used up first. */
  nPrecursor: dword("Precursor"),
  _bAutoBinding: bool("_Auto Binding"),
  _bCanUse: bool("_Can Use"),
  /** Counted in days of 24 hours. */
  bWithNatureDay: bool("With Nature Day"),
  /** -1: as the leave's scheme says. */
  nHolidayAlgorithm: signed("Holiday Algorithm", -1),
  _bHasPendingSolution: bool("_Has Pending Solution"),
};
export class CPartVacationType extends listRow(vacationType) {}
export class CVacationType extends fullRecord(vacationType) {}

export const userSections = {
  iSchd: nested("#user.hr.scheduling.", { _nSchdRule: dword("_Schd Rule") }),
  balances: rows("#user.hr.vacation.", {
    type: key(),
    remaining: signed("_Remaining Minutes"),
    frozen: signed("_Freezed Minutes"),
    used: signed("_Used Minutes"),
    usedTimes: signed("_Used Times"),
    /** -1: any number. */
    remainingTimes: signed("_Remaining Times"),
  }),
};
