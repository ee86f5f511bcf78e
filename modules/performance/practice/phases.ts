/** The steps of an employee's evaluation: who may take them in which state, and the state that follows. */
import type { CConfig } from "#records";
import { Refusal } from "../../../server/area.ts";
import { HREMPCHECK_OPERATE_TYPE, HREMPCHECKSTATUS, HREMPGOALSSTATUS } from "../codes.ts";
import { computeProcessScore, goalIds, plansOf } from "./goal-answers.ts";
import type { Role } from "./processes.ts";

const states = HREMPCHECKSTATUS;
const logTypes = HREMPCHECK_OPERATE_TYPE;

interface Transition {
  to: number;
  log: number;
}
export interface Step {
  at: number;
  who: Role;
  write?(process: CConfig, body: CConfig): void;
  approved?: Transition;
  rejected?: Transition;
  check?(process: CConfig, options: CConfig): void;
}

const refuse = (key: string): never => {
  throw new Refusal(key);
};

/** The goals' percentages must add up to 100, and each goal needs plans that can be scored. */
function requireCompletePlan(process: CConfig): void {
  const goals = goalIds(process);
  const total = goals.reduce((sum, id) => sum + process.ReadDWord(`Goals\\${id}`, "Percentage"), 0);
  if (total !== 100) refuse("err.pe.emp.sum_of_percentage");
  if (goals.some((id) => plansOf(process, id).length === 0)) refuse("err.pe.emp.empty_goal");
  for (const [, plan] of plansOf(process)) {
    if (!plan.IsSubkeyExist("SchdPrd")) continue;
    const reviewers = plan.ObtainSubkeyIfExist("Reviewers").GetAllValues(false).length;
    if (reviewers === 0) refuse("err.pe.emp.none_reviewer");
    if (reviewers > 1 && plan.IsSubkeyExist("Ration")) refuse("err.pe.emp.muti_reviewer_for_ration_task");
  }
}

function requireClosedProjects(process: CConfig): void {
  const isOpen = ([, plan]: [string, CConfig]) =>
    !plan.IsSubkeyExist("SchdPrd") && plan.ReadDWord("", "_State") !== HREMPGOALSSTATUS.CLOSED;
  if (plansOf(process).some(isOpen)) refuse("err.pe.emp.opening_project_detected");
}

function requireAllowedAdjustment(process: CConfig, options: CConfig): void {
  const limit = options.ReadDWord("", "Final Score Adjust Limit", 5);
  if (Math.abs(process.ReadDouble("Final", "Score Adjustment")) > limit) refuse("err.pe.emp.adj_score_overflow");
}

const report = (section: string, name: string) => (process: CConfig, body: CConfig) =>
  process.WriteString(section, name, body.ReadString("", "Report"));

const grades = [0, 60, 70, 85, 95];

function writeEvaluation(process: CConfig, body: CConfig): void {
  process.Import("Final", body.ObtainSubkeyIfExist("Eval"));
  const score = computeProcessScore(process);
  const final = score + process.ReadDouble("Final", "Score Adjustment");
  const grade = grades.filter((least) => final >= least).length;
  process.WriteDouble("Final", "System Score", score);
  process.WriteDouble("", "Final Score", final);
  process.WriteDWord("Final", "System Grade", grade);
  process.WriteDWord("", "Final Grade", grade);
}

function adjustGrade(process: CConfig, body: CConfig): void {
  const adjustment = body.ReadDWord("", "AdjGrade");
  const grade = process.ReadDWord("Final", "System Grade") + (adjustment | 0);
  if (grade < 1 || grade > grades.length) refuse("err.pe.emp.adj_grade_overflow");
  process.WriteDWord("Final", "Grade Adjustment", adjustment);
  process.WriteDWord("", "Final Grade", grade);
}

function startGoals(process: CConfig): void {
  for (const id of goalIds(process)) process.WriteDWord(`Goals\\${id}`, "State", HREMPGOALSSTATUS.ONGOING);
  for (const [, plan] of plansOf(process)) plan.WriteDWord("", "_State", HREMPGOALSSTATUS.ONGOING);
}

export const decisions: Record<string, Step> = {
  SubmitPlan: {
    at: states.nPLANING,
    who: "employee",
    check: requireCompletePlan,
    approved: { to: states.nPLAN_SUBMITTED, log: logTypes.nSUBMIT_PLAN },
  },
  ApprovePlan: {
    at: states.nPLAN_SUBMITTED,
    who: "manager",
    approved: { to: states.nPLAN_REEXAMINING, log: logTypes.nAPPROVE_PLAN },
    rejected: { to: states.nPLANING, log: logTypes.nREJECT_PLAN },
  },
  ReexamPlan: {
    at: states.nPLAN_REEXAMINING,
    who: "second",
    write: startGoals,
    approved: { to: states.nFIRST_HALF, log: logTypes.nREEXAM_PLAN },
    rejected: { to: states.nPLANING, log: logTypes.nREJECT_PLAN_REEXAM },
  },
  ApproveFinal: {
    at: states.nFINAL_SUBMITTED,
    who: "second",
    write: adjustGrade,
    approved: { to: states.nFINAL_CONFIRM, log: logTypes.nAPRROVE_FINAL },
    rejected: { to: states.nFINAL_MGR, log: logTypes.nREJECT_FINAL },
  },
  DoHrConfirmation: {
    at: states.nHR_CONFIRM,
    who: "clerk",
    approved: { to: states.nCLOSED, log: logTypes.nCONFIRM_HR },
  },
};

/** Steps with a draft that can be saved before it is submitted. */
export const reports: Record<string, Step & { approved: Transition }> = {
  MidtermSelfAsse: {
    at: states.nMIDTERM_SELF,
    who: "employee",
    write: report("Midterm", "Self-assessment"),
    approved: { to: states.nMIDTERM_MGR, log: logTypes.nSUBMIT_MIDTERM_SELF },
  },
  MidtermMgrEval: {
    at: states.nMIDTERM_MGR,
    who: "manager",
    write: report("Midterm", "Manager Evaluation"),
    approved: { to: states.nSECOND_HALF, log: logTypes.nSUBMIT_MIDTERM_MGR },
  },
  FinalSelfAsse: {
    at: states.nFINAL_SELF,
    who: "employee",
    write: report("Final", "Self-assessment"),
    check: requireClosedProjects,
    approved: { to: states.nFINAL_MGR, log: logTypes.nSUBMIT_FINAL_SELF },
  },
  FinalMgrEval: {
    at: states.nFINAL_MGR,
    who: "manager",
    write: writeEvaluation,
    check: requireAllowedAdjustment,
    approved: { to: states.nFINAL_SUBMITTED, log: logTypes.nSUBMIT_FINAL_MGR },
  },
  FinalConfirm: {
    at: states.nFINAL_CONFIRM,
    who: "employee",
    write: (process, body) => process.Import("Final", body.ObtainSubkeyIfExist("Confirm")),
    approved: { to: states.nHR_CONFIRM, log: logTypes.nCONFIRM_FINAL },
  },
};

/** The first half ends when the mid-term evaluation begins, the second half when the final one begins. */
export function stateToday(state: number, periodState: number): number {
  if (state === states.nFIRST_HALF && periodState >= 3) return states.nMIDTERM_SELF;
  return state === states.nSECOND_HALF && periodState >= 5 ? states.nFINAL_SELF : state;
}

/** The person who acts next in each state, and the cause in their to-do: 1 submit, 2 edit, 3 approve. */
export const nextActors: Record<number, readonly [who: Exclude<Role, "head" | "creator">, cause: number]> = {
  [states.nPLANING]: ["employee", 1],
  [states.nPLAN_SUBMITTED]: ["manager", 3],
  [states.nPLAN_REEXAMINING]: ["second", 3],
  [states.nMIDTERM_SELF]: ["employee", 2],
  [states.nMIDTERM_MGR]: ["manager", 2],
  [states.nFINAL_SELF]: ["employee", 2],
  [states.nFINAL_MGR]: ["manager", 2],
  [states.nFINAL_SUBMITTED]: ["second", 3],
  [states.nFINAL_CONFIRM]: ["employee", 2],
  [states.nHR_CONFIRM]: ["clerk", 3],
};
export const rejectedCause = 4;
