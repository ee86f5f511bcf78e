/** Globals for third-party code. They exist once this module's view has loaded. */
import {
  departmentEvaluationStates,
  evaluationStates,
  feedbackStates,
  goalStates,
  logEntryTypes,
  planStates,
  planTypes,
} from "./codes.ts";
import { CDptCheckMgr } from "./evaluations/departments.ts";
import { CEmployeCheck } from "./evaluations/employee-evaluation.ts";
import { CEmpCheckMgr } from "./evaluations/employees.ts";
import { C360CheckMgr } from "./evaluations/feedback-360.ts";
import { C360Check, CDptCheck, CPart360Check, CPartDptCheck, CPartEmployeCheck } from "./evaluations/records.ts";
import { CEmpGoalMgr } from "./goals/goals.ts";
import { CPartPlan } from "./goals/pending-plans.ts";
import { planSortKeyOf } from "./goals/plans.ts";
import { CEmpGoal, CPartEmpGoal, CProject, CRoutine } from "./goals/records.ts";
import { CHRPEModelMgr } from "./model-mgr.ts";
import { CWftPerformanceUpdate } from "./requests/improvement.ts";
import { CDptPeTargetMgr } from "./tables/department-targets.ts";
import { CGoalModelMgr } from "./tables/goal-samples.ts";
import { CPersonPeTargetMgr } from "./tables/goal-templates.ts";
import * as tableRows from "./tables/list-rows.ts";
import { CPePrdMgr } from "./tables/periods.ts";
import { CGoalModel } from "./tables/sample-record.ts";
import { CDptPeTarget, CPePrd } from "./tables/setting-records.ts";
import { CPersonPeTarget } from "./tables/template-record.ts";

/**
 * Takes the column helpers out by name, so that the rest, `rowClasses`, can be published as a
 * whole. Whatever else `list-rows.ts` exports lands in `QXMS.MODEL.HRPE`, so a new helper there
 * has to be named here as well to stay out of the globals.
 */
const { periodColumns, targetColumns, nameAndSortColumns, dateRangeColumns, ...rowClasses } = tableRows;

/**
 * Each key is one flat string, dots included: "QXMS.MODEL" is a key beside `QXMS`, not an object
 * inside it. The property names are what third-party code looks up, so renaming a class with
 * shorthand notation here also renames its global. `HREMPPROJECTSTATUS` and `HREMPROUTINESTATUS`
 * are the same `planStates` object. In the spreads a later name replaces an equal earlier one, so
 * a row class named like a manager or record would be lost.
 */
export const pageGlobals = {
  QXMS: {
    HR360CHECKSTATUS: feedbackStates,
    HRDPTCHECKSTATUS: departmentEvaluationStates,
    HREMPCHECKSTATUS: evaluationStates,
    HREMPCHECK_OPERATE_TYPE: logEntryTypes,
    HREMPGOALSSTATUS: goalStates,
    HREMPPLANTYPE: planTypes,
    HREMPPROJECTSTATUS: planStates,
    HREMPROUTINESTATUS: planStates,
  },
  "QXMS.MODEL": { CHRPEModelMgr, CWftPerformanceUpdate },
  "QXMS.MODEL.HRPE": {
    ...{ ...rowClasses, CDptPeTargetMgr, CGoalModelMgr, CPersonPeTargetMgr, CPePrdMgr },
    ...{ CPePrd, CDptPeTarget, CPersonPeTarget, CGoalModel },
    ...{ C360CheckMgr, CPart360Check, C360Check, CDptCheckMgr, CPartDptCheck, CDptCheck },
    ...{ CEmpCheckMgr, CPartEmployeCheck, CEmployeCheck },
    ...{ CEmpGoalMgr, CPartEmpGoal, CEmpGoal, CProject, CRoutine, CPartPlan },
  },
  "app.IMPL.BMOD.HRPE": { GetPlanSortNumber: planSortKeyOf },
};
