import { type StartTables, TablesMgr } from "#client";
import { CDptCheckMgr } from "./evaluations/departments.ts";
import { CEmpCheckMgr } from "./evaluations/employees.ts";
import { C360CheckMgr } from "./evaluations/feedback-360.ts";
import { setEvaluationQueryFields } from "./evaluations/query-fields.ts";
import { CEmpGoalMgr } from "./goals/goals.ts";
import { CDptPeTargetMgr } from "./tables/department-targets.ts";
import { CGoalModelMgr } from "./tables/goal-samples.ts";
import { CPersonPeTargetMgr } from "./tables/goal-templates.ts";
import { CPePrdMgr } from "./tables/periods.ts";

declare global {
  interface ModuleModels {
    mdlHrPeMgr: CHRPEModelMgr;
    performanceStartTables: StartTables;
  }
}

export class CHRPEModelMgr extends TablesMgr {
  apiPath = "HR/PE";
  m_mdlPePrdMgr = new CPePrdMgr(); // evaluation periods
  m_mdlDptPeTargetMgr = new CDptPeTargetMgr(); // targets of departments
  m_mdlPersonPeTargetMgr = new CPersonPeTargetMgr(); // goal templates
  mdlGoalModelMgr = new CGoalModelMgr(); // goal samples
  m_mdlDptCheckMgr = new CDptCheckMgr(); // evaluations of departments
  m_mdl360CheckMgr = new C360CheckMgr(); // 360-degree feedback
  m_mdlEmpGoalMgr = new CEmpGoalMgr(); // employees' goals
  m_mdlEmpCheckMgr = new CEmpCheckMgr(); // evaluations of employees

  GetPePrdMgr = () => this.m_mdlPePrdMgr; // evaluation periods
  GetDptPeTargetMgr = () => this.m_mdlDptPeTargetMgr; // targets of departments
  GetPersonPeTargetMgr = () => this.m_mdlPersonPeTargetMgr; // goal templates
  GetDptCheckMgr = () => this.m_mdlDptCheckMgr; // evaluations of departments
  Get360CheckMgr = () => this.m_mdl360CheckMgr; // 360-degree feedback
  GetEmpGoalMgr = () => this.m_mdlEmpGoalMgr; // employees' goals
  GetEmpCheckMgr = () => this.m_mdlEmpCheckMgr; // evaluations of employees
  GetGoalModelMgr = () => this.mdlGoalModelMgr; // goal samples

  BatchRetriveList = this.loadAllTables({
    Period: (part) => this.m_mdlPePrdMgr.refill(part),
    GoalTmpl: (part) => this.m_mdlPersonPeTargetMgr.refill(part),
    EmpSample: (part) => this.mdlGoalModelMgr.refill(part),
    DptTarget: (part) => this.m_mdlDptPeTargetMgr.refill(part),
    EmpSvoAdvOpt: (part) => this.m_mdlEmpCheckMgr.storeCompanyOptions(part),
  });
  RefreshAll = this.loadInSequence([
    ["hr_pe.err.set.prd.loadcfg", this.m_mdlPePrdMgr.RetriveList],
    ["hr_pe.err.set.goaltmpl.loadcfg", this.m_mdlPersonPeTargetMgr.RetriveList],
    ["hr_pe.err.set.dpttarget.loadcfg", this.m_mdlDptPeTargetMgr.RetriveList],
    ["hr_pe.err.set.empsample.loadcfg", this.mdlGoalModelMgr.RetriveList],
  ]);

  override reuseStartupResponse(start?: StartTables): this {
    setEvaluationQueryFields(this);
    return super.reuseStartupResponse(start);
  }
}
