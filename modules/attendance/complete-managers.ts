/** What the start does without comes with the view: the full records of the tables, and what days are searched by. */
import { lpk } from "#client";
import type { CConfig, Id } from "#records";
import { attendance } from "./attendance.ts";
import { CAttendantLog, infoRow } from "./day-texts.ts";
import { offerDayQueries } from "./query-fields.ts";
import { CSchdRule } from "./schedule-rule.ts";
import { CVacationType } from "./vacation-type.ts";

/** The editor's list of holidays ends with the ordinary workday. */
export class EditedRule extends CSchdRule {
  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.gHolidays.push([0, lpk("hr_am.Workday"), this.iWorkday.nOvertimePayRate, true, "", 1, true]);
  }
}

export function completeManagers(): void {
  const managers = attendance();
  managers.GetSchdRuleMgr().record = EditedRule;
  managers.GetVaTypeMgr().record = CVacationType;
  Object.assign(managers.GetAttendantLogMgr(), { record: CAttendantLog, infoRow });
  offerDayQueries();
}
