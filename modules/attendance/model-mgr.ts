/*
 * Gathers the attendance module's managers in one object, creates them together with it and loads
 * their setting tables. Data arrives on two routes: BatchRetriveList hands named parts of a
 * combined request to the managers, and RefreshAll gets each manager's own list loader. Both cover
 * schedule rules, vacation types, periods and default attendance types, but not the day, employee
 * and site managers. The object is meant for the mdlHRAMMgr slot declared here.
 */
import { type StartTables, TablesMgr } from "#client";
import { addAliases } from "#records";
import { CAttendantLogMgr } from "./days.ts";
import { CDefaultCheckTypeMgr } from "./default-attendance-types.ts";
import { CHRAMSiteExtMgr, CHRAMUserExtMgr } from "./extensions.ts";
import { CAmPrdMgr } from "./periods.ts";
import { setDayQueryFields } from "./query-fields.ts";
import { CSchdRuleMgr } from "./schedule-rules.ts";
import { CVacationTypeMgr } from "./vacation-types.ts";

declare global {
  interface ModuleModels {
    mdlHRAMMgr: CHRAMModelMgr;
    attendanceStartTables: StartTables;
  }
}

export class CHRAMModelMgr extends TablesMgr {
  apiPath = "HR/AM";
  vacationPeriodMgr = new CAmPrdMgr();
  scheduleRuleMgr = new CSchdRuleMgr();
  vacationTypeMgr = new CVacationTypeMgr();
  defaultAttendanceTypeMgr = new CDefaultCheckTypeMgr();
  attendanceDayMgr = new CAttendantLogMgr();
  employeeAttendanceMgr = new CHRAMUserExtMgr();
  siteAttendanceSettingsMgr = new CHRAMSiteExtMgr();

  GetAmPrdMgr = () => this.vacationPeriodMgr;
  getScheduleRuleMgr = () => this.scheduleRuleMgr;
  getVacationTypeMgr = () => this.vacationTypeMgr;
  GetDefaultCheckTypeMgr = () => this.defaultAttendanceTypeMgr;
  getAttendanceDayMgr = () => this.attendanceDayMgr;
  getEmployeeAttendanceMgr = () => this.employeeAttendanceMgr;
  getSiteAttendanceSettingsMgr = () => this.siteAttendanceSettingsMgr;

  /**
   * Sets the day manager's query fields before the base class handles the start tables, which may
   * be undefined.
   */
  override reuseStartupResponse(start?: StartTables): this {
    setDayQueryFields(this.attendanceDayMgr);
    return super.reuseStartupResponse(start);
  }

  BatchRetriveList = this.defineAllTablesRequest({
    DftAT: (part) => this.defaultAttendanceTypeMgr.RefreshDefaultCheckTypeTbl(part),
    SchdRule: (part) => this.scheduleRuleMgr.refill(part),
    Period: (part) => this.vacationPeriodMgr.refill(part),
    Type: (part) => this.vacationTypeMgr.refill(part),
  });
  /**
   * Reads the managers as soon as the field is initialized, so it must stay below them; the
   * functions in BatchRetriveList read them only when called. The loaders are passed without their
   * manager, so they can't count on being called as its methods.
   */
  RefreshAll = this.loadInSequence([
    ["hr_am.err.set.sr.loadcfg", this.scheduleRuleMgr.RetriveList],
    ["hr_am.err.set.vat.loadcfg", this.vacationTypeMgr.RetriveList],
    ["hr_am.err.set.vaprd.loadcfg", this.vacationPeriodMgr.RetriveList],
    ["hr_am.err.set.dat.loadcfg", this.defaultAttendanceTypeMgr.RetriveList],
  ]);
}

// The right-hand strings name members of the class, so renaming a member means changing its string
// here too.
addAliases(CHRAMModelMgr, {
  mdlAmPrdMgr: "vacationPeriodMgr",
  mdlSchdRuleMgr: "scheduleRuleMgr",
  mdlVaTypeMgr: "vacationTypeMgr",
  mdlDefaultCheckTypeMgr: "defaultAttendanceTypeMgr",
  mdlAttendAntLogMgr: "attendanceDayMgr",
  mdlUserExtMgr: "employeeAttendanceMgr",
  mdlSiteExtMgr: "siteAttendanceSettingsMgr",
  GetSchdRuleMgr: "getScheduleRuleMgr",
  GetVaTypeMgr: "getVacationTypeMgr",
  GetAttendantLogMgr: "getAttendanceDayMgr",
  GetExtUserMgr: "getEmployeeAttendanceMgr",
  GetExtSiteMgr: "getSiteAttendanceSettingsMgr",
});
