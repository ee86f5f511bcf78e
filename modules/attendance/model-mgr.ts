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
  vacationPeriodMgr = new CAmPrdMgr(); // vacation periods
  scheduleRuleMgr = new CSchdRuleMgr(); // schedule rules
  vacationTypeMgr = new CVacationTypeMgr(); // vacation types
  defaultAttendanceTypeMgr = new CDefaultCheckTypeMgr(); // default attendance types
  attendanceDayMgr = new CAttendantLogMgr(); // attendance days
  employeeAttendanceMgr = new CHRAMUserExtMgr(); // attendance data of employees
  siteAttendanceMgr = new CHRAMSiteExtMgr(); // attendance data of sites

  getVacationPeriodMgr = () => this.vacationPeriodMgr; // vacation periods
  GetSchdRuleMgr = () => this.scheduleRuleMgr; // schedule rules
  GetVaTypeMgr = () => this.vacationTypeMgr; // vacation types
  getDefaultAttendanceTypeMgr = () => this.defaultAttendanceTypeMgr; // default attendance types
  getAttendanceDayMgr = () => this.attendanceDayMgr; // attendance days
  getEmployeeAttendanceMgr = () => this.employeeAttendanceMgr; // attendance data of employees
  getSiteAttendanceMgr = () => this.siteAttendanceMgr; // attendance data of sites

  override reuseStartupResponse(start?: StartTables): this {
    setDayQueryFields(this.attendanceDayMgr);
    return super.reuseStartupResponse(start);
  }

  loadTables = this.loadAllTables({
    DftAT: (part) => this.defaultAttendanceTypeMgr.readAttendanceTypes(part),
    SchdRule: (part) => this.scheduleRuleMgr.refill(part),
    Period: (part) => this.vacationPeriodMgr.refill(part),
    Type: (part) => this.vacationTypeMgr.refill(part),
  });
  RefreshAll = this.loadInSequence([
    ["hr_am.err.set.sr.loadcfg", this.scheduleRuleMgr.RetriveList],
    ["hr_am.err.set.vat.loadcfg", this.vacationTypeMgr.RetriveList],
    ["hr_am.err.set.vaprd.loadcfg", this.vacationPeriodMgr.RetriveList],
    ["hr_am.err.set.dat.loadcfg", this.defaultAttendanceTypeMgr.RetriveList],
  ]);
}

addAliases(CHRAMModelMgr, {
  mdlAmPrdMgr: "vacationPeriodMgr",
  mdlSchdRuleMgr: "scheduleRuleMgr",
  mdlVaTypeMgr: "vacationTypeMgr",
  mdlDefaultCheckTypeMgr: "defaultAttendanceTypeMgr",
  mdlAttendAntLogMgr: "attendanceDayMgr",
  mdlUserExtMgr: "employeeAttendanceMgr",
  mdlSiteExtMgr: "siteAttendanceMgr",
  GetAmPrdMgr: "getVacationPeriodMgr",
  GetDefaultCheckTypeMgr: "getDefaultAttendanceTypeMgr",
  GetAttendantLogMgr: "getAttendanceDayMgr",
  GetExtUserMgr: "getEmployeeAttendanceMgr",
  GetExtSiteMgr: "getSiteAttendanceMgr",
  BatchRetriveList: "loadTables",
});
