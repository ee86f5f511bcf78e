/** The rows of the module's tables. The columns are in the order in which they are sent. The practice server uses them, too. */
import {
  bool,
  type CConfig,
  type Column,
  day,
  defineFullRecord,
  defineListRow,
  dword,
  exists,
  FormatTimeByOffsetMinutes,
  GetMinutes,
  mapColumn,
  nested,
  signed,
  text,
  withRights,
} from "#records";

/** A column of minutes after midnight, which are "hh:mm" in the record. "" means that there is no time: -1440 or less. */
export const timeOfDayColumn = (name: string, missingMinutes = 0): Column<string> =>
  mapColumn(
    signed(name, missingMinutes),
    (minutes) => FormatTimeByOffsetMinutes(minutes),
    (time) => (time === "" ? missingMinutes : GetMinutes(time)),
  );

// ---- vacation periods ----

const periodColumns = {
  stName: text("Name"),
  stBegin: day("Begin"),
  stEnd: day("End"),
  /** "D," for all employees, "D,5" for a department, "G,7" for a site. */
  stScope: text("Scope"),
  /** 0 not valid, 1 activated, 2 finished. */
  _stState: dword("_State"),
};
export class CPartAmPrd extends defineListRow(periodColumns) {}
export class CAmPrd extends withRights(defineFullRecord(periodColumns), {
  AmPrdBasic: "#hr.am.period.basic.",
  AmPrdCust: "#hr.am.period.cust.",
}) {}

// ---- schedule rules ----

export const scheduleRuleColumns = {
  stName: text("Name"),
  stDesc: text("Desc"),
  /** Working hours of a day. */
  nDayLen: mapColumn(
    dword("DayLen"),
    (minutes) => minutes / 60,
    (hours) => Math.round(hours * 60),
  ),
};

export class CPartSchdRule extends defineListRow(scheduleRuleColumns) {}

// ---- vacation types ----

export const vacationUseRuleColumns = {
  bWithNatureDay: bool("With Nature Day"),
  /** How holidays count; -1 if the leave's scheme decides. */
  nHolidayAlgorithm: signed("Holiday Algorithm", -1),
  /** The type that must be used up first. */
  nPrecursor: dword("Precursor"),
};
export const partialVacationGrantColumns = {
  // for vacations of which a part is granted every few months
  nStepMonth: dword("Step Month"),
  nReleaseDay: dword("Release Day"),
  nAlgorithm: dword("Algorithm"),
};

export const vacationTypeColumns = {
  stName: text("Name"),
  stDesc: text("Desc"),
  bHidden: bool("Hidden"),
  ...vacationUseRuleColumns,
  _bAutoBinding: bool("_Auto Binding"),
  _bCanUse: bool("_Can Use"),
  _bHasPendingSolution: bool("_Has Pending Solution"),
  bEnableStaging: exists("Staging"),
  iStaging: nested("Staging", partialVacationGrantColumns),
};

export class CPartVacationType extends defineListRow(vacationTypeColumns) {
  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    if (!this.bEnableStaging) tree.RemoveSubkey("Staging");
    return tree;
  }
}
