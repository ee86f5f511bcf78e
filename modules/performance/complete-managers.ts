/** What the start does without comes with the view: evaluations, goals, and the full records of the tables. */
import { C360CheckMgr } from "./evaluations/around.ts";
import { CDptCheckMgr } from "./evaluations/departments.ts";
import { CEmpCheckMgr } from "./evaluations/employees.ts";
import { offerEvaluationFields } from "./evaluations/query-fields.ts";
import { CEmpGoalMgr } from "./goals/goals.ts";
import type { CHRPEModelMgr } from "./model-mgr.ts";
import { CGoalModel } from "./tables/sample-record.ts";
import { CDptPeTarget, CPePrd } from "./tables/setting-records.ts";
import { CPersonPeTarget } from "./tables/template-record.ts";

/**
 * Expects the four setting tables to exist already. They stay the same objects and only get the
 * class for their full records, so references to them elsewhere remain valid.
 */
export function completeManagers(managers: CHRPEModelMgr): void {
  managers.GetPePrdMgr().record = CPePrd;
  managers.GetDptPeTargetMgr().record = CDptPeTarget;
  managers.GetPersonPeTargetMgr().record = CPersonPeTarget;
  managers.GetGoalModelMgr().record = CGoalModel;
  // The managers of evaluations and goals, in contrast, are created here, so a second call would
  // replace them and drop what they hold.
  managers.m_mdlDptCheckMgr = new CDptCheckMgr();
  managers.m_mdl360CheckMgr = new C360CheckMgr();
  managers.m_mdlEmpGoalMgr = new CEmpGoalMgr();
  managers.m_mdlEmpCheckMgr = new CEmpCheckMgr();
  // Must follow the assignment above, because the options go to the new manager.
  managers.m_mdlEmpCheckMgr.SetAdvOptInfo(managers.options);
  offerEvaluationFields(managers);
}
