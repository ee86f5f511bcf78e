/** What the start does without comes with the view: the full records of the tables, and what days are searched by. */
import { lpk } from "#client";
import type { CConfig, Id } from "#records";
import { CAttendantLog, infoRow } from "./day-texts.ts";
import { managers } from "./managers.ts";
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
  const own = managers();
  own.GetSchdRuleMgr().record = EditedRule;
  own.GetVaTypeMgr().record = CVacationType;
  Object.assign(own.GetAttendantLogMgr(), { record: CAttendantLog, infoRow });
  offerDayQueries();
}
