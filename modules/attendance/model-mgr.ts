import { type StartTables, TablesMgr } from "#client";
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
  mdlAmPrdMgr = new CAmPrdMgr(); // vacation periods
  mdlSchdRuleMgr = new CSchdRuleMgr(); // schedule rules
  mdlVaTypeMgr = new CVacationTypeMgr(); // vacation types
  mdlDefaultCheckTypeMgr = new CDefaultCheckTypeMgr(); // default attendance types
  mdlAttendAntLogMgr = new CAttendantLogMgr(); // attendance days
  mdlUserExtMgr = new CHRAMUserExtMgr(); // attendance data of employees
  mdlSiteExtMgr = new CHRAMSiteExtMgr(); // attendance data of sites

  GetAmPrdMgr = () => this.mdlAmPrdMgr; // vacation periods
  GetSchdRuleMgr = () => this.mdlSchdRuleMgr; // schedule rules
  GetVaTypeMgr = () => this.mdlVaTypeMgr; // vacation types
  GetDefaultCheckTypeMgr = () => this.mdlDefaultCheckTypeMgr; // default attendance types
  GetAttendantLogMgr = () => this.mdlAttendAntLogMgr; // attendance days
  GetExtUserMgr = () => this.mdlUserExtMgr; // attendance data of employees
  GetExtSiteMgr = () => this.mdlSiteExtMgr; // attendance data of sites

  override reuseStartupResponse(start?: StartTables): this {
    setDayQueryFields(this.mdlAttendAntLogMgr);
    return super.reuseStartupResponse(start);
  }

  BatchRetriveList = this.loadAllTables({
    DftAT: (part) => this.mdlDefaultCheckTypeMgr.readAttendanceTypes(part),
    SchdRule: (part) => this.mdlSchdRuleMgr.refill(part),
    Period: (part) => this.mdlAmPrdMgr.refill(part),
    Type: (part) => this.mdlVaTypeMgr.refill(part),
  });
  RefreshAll = this.loadInSequence([
    ["hr_am.err.set.sr.loadcfg", this.mdlSchdRuleMgr.RetriveList],
    ["hr_am.err.set.vat.loadcfg", this.mdlVaTypeMgr.RetriveList],
    ["hr_am.err.set.vaprd.loadcfg", this.mdlAmPrdMgr.RetriveList],
    ["hr_am.err.set.dat.loadcfg", this.mdlDefaultCheckTypeMgr.RetriveList],
  ]);
}
