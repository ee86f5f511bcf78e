/*
 * Bundles the managers of the performance module in one model, which pages reach as mdlHrPeMgr.
 * The model owns one instance of each manager, and its getters and aliases lead to these same
 * instances. Table data arrives in two ways: one combined response whose parts are handed to the
 * managers, or a sequence of separate list requests. Query fields are set up before a start-up
 * response is used.
 */
import { type StartTables, TablesMgr } from "#client";
import { addAliases } from "#records";
import { CDptCheckMgr } from "./evaluations/departments.ts";
import { CEmpCheckMgr } from "./evaluations/employees.ts";
import { C360CheckMgr } from "./evaluations/feedback-360.ts";
import { setEvaluationQueryFields } from "./evaluations/query-fields.ts";
import { CEmpGoalMgr } from "./goals/goals.ts";
import { CDptPeTargetMgr } from "./tables/department-targets.ts";
import { CGoalModelMgr } from "./tables/goal-samples.ts";
import { CPersonPeTargetMgr } from "./tables/goal-templates.ts";
import { CPePrdMgr } from "./tables/periods.ts";

/**
 * Merges the two entries into the global interface, so that other modules can use them with types.
 */
declare global {
  interface ModuleModels {
    mdlHrPeMgr: CHRPEModelMgr;
    performanceStartTables: StartTables;
  }
}

export class CHRPEModelMgr extends TablesMgr {
  apiPath = "HR/PE";
  periodMgr = new CPePrdMgr(); // evaluation periods
  departmentTargetMgr = new CDptPeTargetMgr();
  goalTemplateMgr = new CPersonPeTargetMgr(); // templates of single goals
  goalSampleMgr = new CGoalModelMgr(); // samples of all goals for a job
  departmentEvaluationMgr = new CDptCheckMgr();
  feedbackMgr = new C360CheckMgr(); // 360-degree feedback
  employeeGoalMgr = new CEmpGoalMgr();
  employeeEvaluationMgr = new CEmpCheckMgr();

  /**
   * The getters are arrow functions, so they keep their model even when a page calls them detached
   * from it.
   */
  getPeriodMgr = () => this.periodMgr;
  GetDptPeTargetMgr = () => this.departmentTargetMgr;
  GetPersonPeTargetMgr = () => this.goalTemplateMgr;
  getDepartmentEvaluationMgr = () => this.departmentEvaluationMgr;
  getFeedbackMgr = () => this.feedbackMgr;
  GetEmpGoalMgr = () => this.employeeGoalMgr;
  getEmployeeEvaluationMgr = () => this.employeeEvaluationMgr;
  GetGoalModelMgr = () => this.goalSampleMgr;

  /**
   * Part names are those of the response. The callbacks look up their manager when a part arrives,
   * and the advanced options go to the employee evaluations, not to a table.
   */
  BatchRetriveList = this.defineAllTablesRequest({
    Period: (part) => this.periodMgr.refill(part),
    GoalTmpl: (part) => this.goalTemplateMgr.refill(part),
    EmpSample: (part) => this.goalSampleMgr.refill(part),
    DptTarget: (part) => this.departmentTargetMgr.refill(part),
    EmpSvoAdvOpt: (part) => this.employeeEvaluationMgr.SetAdvOptInfo(part),
  });
  /**
   * The RetriveList functions are read while the model is being constructed, so this field must
   * stay below the manager fields.
   */
  RefreshAll = this.loadInSequence([
    ["hr_pe.err.set.prd.loadcfg", this.periodMgr.RetriveList],
    ["hr_pe.err.set.goaltmpl.loadcfg", this.goalTemplateMgr.RetriveList],
    ["hr_pe.err.set.dpttarget.loadcfg", this.departmentTargetMgr.RetriveList],
    ["hr_pe.err.set.empsample.loadcfg", this.goalSampleMgr.RetriveList],
  ]);

  /**
   * Also runs without a start-up response, so the query fields are set up in that case, too.
   */
  override reuseStartupResponse(start?: StartTables): this {
    setEvaluationQueryFields(this);
    return super.reuseStartupResponse(start);
  }
}

// Second names for members of the class. Renaming a member requires changing its text here.
addAliases(CHRPEModelMgr, {
  m_mdlDptPeTargetMgr: "departmentTargetMgr",
  m_mdlPersonPeTargetMgr: "goalTemplateMgr",
  mdlGoalModelMgr: "goalSampleMgr",
  m_mdlDptCheckMgr: "departmentEvaluationMgr",
  m_mdl360CheckMgr: "feedbackMgr",
  m_mdlPePrdMgr: "periodMgr",
  m_mdlEmpGoalMgr: "employeeGoalMgr",
  m_mdlEmpCheckMgr: "employeeEvaluationMgr",
  GetPePrdMgr: "getPeriodMgr",
  GetDptCheckMgr: "getDepartmentEvaluationMgr",
  Get360CheckMgr: "getFeedbackMgr",
  GetEmpCheckMgr: "getEmployeeEvaluationMgr",
});
