/** The rows of the module's tables, in the order of the wire. The practice server uses them too. */
import {
  mapColumn,
  bool,
  type CConfig,
  type Column,
  day,
  dword,
  exists,
  FormatTimeByOffsetMinutes,
  fullRecord,
  GetMinutes,
  listRow,
  nested,
  signed,
  text,
  withRights,
} from "#records";

/** Minutes of the day as "hh:mm"; -1440 and below is "", no time. */
export const clock = (wire: string, none = 0): Column<string> =>
  mapColumn(
    signed(wire, none),
    (minutes) => FormatTimeByOffsetMinutes(minutes),
    (time) => (time === "" ? none : GetMinutes(time)),
  );

// ---- vacation periods ----

const period = {
  stName: text("Name"),
  stBegin: day("Begin"),
  stEnd: day("End"),
  /** "D," is everybody, "D,5" a department, "G,7" a site. */
  stScope: text("Scope"),
  /** 0 not valid, 1 activated, 2 finished. */
  _stState: dword("_State"),
};
export class CPartAmPrd extends listRow(period) {}
export class CAmPrd extends withRights(fullRecord(period), {
  AmPrdBasic: "#hr.am.period.basic.",
  AmPrdCust: "#hr.am.period.cust.",
}) {}

// ---- schedule rules ----

export const scheduleRule = {
  stName: text("Name"),
  stDesc: text("Desc"),
  /** Hours of a day. */
  nDayLen: mapColumn(
    dword("DayLen"),
    (minutes) => minutes / 60,
    (hours) => Math.round(hours * 60),
  ),
};

export class CPartSchdRule extends listRow(scheduleRule) {}

// ---- vacation types ----

export const vacationCounting = {
  bWithNatureDay: bool("With Nature Day"),
  /** -1: as the leave's scheme says. */
  nHolidayAlgorithm: signed("Holiday Algorithm", -1),
  /** The type that must be used up first. */
  nPrecursor: dword("Precursor"),
};
export const staging = {
  nStepMonth: dword("Step Month"),
  nReleaseDay: dword("Release Day"),
  nAlgorithm: dword("Algorithm"),
};

export const vacationType = {
  stName: text("Name"),
  stDesc: text("Desc"),
  bHidden: bool("Hidden"),
  ...vacationCounting,
  _bAutoBinding: bool("_Auto Binding"),
  _bCanUse: bool("_Can Use"),
  _bHasPendingSolution: bool("_Has Pending Solution"),
  bEnableStaging: exists("Staging"),
  iStaging: nested("Staging", staging),
};

export class CPartVacationType extends listRow(vacationType) {
  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    if (!this.bEnableStaging) tree.RemoveSubkey("Staging");
    return tree;
  }
}
