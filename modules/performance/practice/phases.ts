/** The steps of an employee's evaluation: who may take them in which state, and the state that follows. */
import type { CConfig } from "#records";
import { Refusal } from "../../../server/routes.ts";
import { evaluationStates, goalStates, logEntryTypes } from "../codes.ts";
import { calculateEvaluationScore, goalIdsOf, plansOf } from "./goal-responses.ts";
import type { EvaluationRole } from "./stored-evaluations.ts";

/**
 * What a decision leads to: the state that the evaluation enters and the type of log entry that
 * goes with it.
 */
export interface StateTransition {
  newState: number;
  logEntryType: number;
}
/**
 * One row of the tables below. `state` and `role` say when and by whom the step is taken, `write`
 * puts the request's data into the evaluation, and `check` refuses by throwing. The check of
 * FinalMgrEval reads the score adjustment that its `write` imports, so it judges the submitted
 * value only when it runs after `write`.
 */
export interface EvaluationStep {
  state: number;
  role: EvaluationRole;
  write?(evaluation: CConfig, body: CConfig): void;
  approved?: StateTransition;
  rejected?: StateTransition;
  check?(evaluation: CConfig, options: CConfig): void;
}

/**
 * Throws, so the code after a call runs only if the condition before it didn't hold.
 */
const refuse = (key: string): never => {
  throw new Refusal(key);
};

/** The goals' percentages must add up to 100, and each goal needs plans that can be scored. */
function requireCompletePlan(evaluation: CConfig): void {
  const goalIds = goalIdsOf(evaluation);
  // An evaluation without goals sums to 0 and is refused here too; goals of 60 and 40 pass.
  const totalPercentage = goalIds.reduce((sum, id) => sum + evaluation.ReadDWord(`Goals\\${id}`, "Percentage"), 0);
  if (totalPercentage !== 100) refuse("err.pe.emp.sum_of_percentage");
  if (goalIds.some((id) => plansOf(evaluation, id).length === 0)) refuse("err.pe.emp.empty_goal");
  for (const [, plan] of plansOf(evaluation)) {
    // Only plans with a "SchdPrd" subkey need reviewers; requireClosedProjects uses the same
    // subkey to tell projects from routines.
    if (!plan.IsSubkeyExist("SchdPrd")) continue;
    const reviewerCount = plan.getSubkeyOrEmpty("Reviewers").listValueNames(false).length;
    if (reviewerCount === 0) refuse("err.pe.emp.none_reviewer");
    // A plan with "Ration" is scored from a quantity, and for such a plan exactly one reviewer is
    // accepted.
    if (reviewerCount > 1 && plan.IsSubkeyExist("Ration")) refuse("err.pe.emp.muti_reviewer_for_ration_task");
  }
}

function requireClosedProjects(evaluation: CConfig): void {
  // Routines have "SchdPrd" and never count as open here, whatever their state is.
  const isOpen = ([, plan]: [string, CConfig]) =>
    !plan.IsSubkeyExist("SchdPrd") && plan.ReadDWord("", "_State") !== goalStates.CLOSED;
  if (plansOf(evaluation).some(isOpen)) refuse("err.pe.emp.opening_project_detected");
}

function requireAllowedAdjustment(evaluation: CConfig, options: CConfig): void {
  const adjustmentLimit = options.ReadDWord("", "Final Score Adjust Limit", 5);
  // The limit holds in both directions and is itself allowed: with 5, adjustments of -5 and 5 pass
  // and 5.5 is refused.
  if (Math.abs(evaluation.ReadDouble("Final", "Score Adjustment")) > adjustmentLimit)
    refuse("err.pe.emp.adj_score_overflow");
}

/**
 * Builds the `write` function of a step. The place of the report is fixed when the table is built,
 * and its text is read from the body at each call.
 */
const makeReportWriter = (section: string, name: string) => (evaluation: CConfig, body: CConfig) =>
  evaluation.WriteString(section, name, body.ReadString("", "Report"));

/**
 * Lower bounds in ascending order, where index 0 belongs to grade 1. The length is also the
 * highest grade that adjustGrade accepts, so a new bound adds a grade in both places.
 */
const lowestScoreByGrade = [0, 60, 70, 85, 95];

function writeManagerEvaluation(evaluation: CConfig, body: CConfig): void {
  // The import has to come first, because the score adjustment read below may arrive with it. The
  // calculated values are written afterwards and so replace imported ones of the same name.
  evaluation.Import("Final", body.getSubkeyOrEmpty("Eval"));
  const calculatedScore = calculateEvaluationScore(evaluation);
  const finalScore = calculatedScore + evaluation.ReadDouble("Final", "Score Adjustment");
  // Counts the bounds that the score reaches. A calculated 82 with an adjustment of 4 gives 86,
  // which reaches 0, 60, 70 and 85, hence grade 4. A negative score reaches none and gives 0.
  const grade = lowestScoreByGrade.filter((least) => finalScore >= least).length;
  evaluation.WriteDouble("Final", "System Score", calculatedScore);
  evaluation.WriteDouble("", "Final Score", finalScore);
  evaluation.WriteDWord("Final", "System Grade", grade);
  evaluation.WriteDWord("", "Final Grade", grade);
}

function adjustGrade(evaluation: CConfig, body: CConfig): void {
  const gradeAdjustment = body.ReadDWord("", "AdjGrade");
  // `| 0` turns the unsigned number into a signed one: 4294967295 becomes -1, so a system grade of
  // 4 ends as 3. The sum starts from the system grade and not from the final one, so repeated
  // adjustments don't add up.
  const grade = evaluation.ReadDWord("Final", "System Grade") + (gradeAdjustment | 0);
  // Refuses before the first write, so a grade outside 1 to 5 leaves the stored grades as they
  // were.
  if (grade < 1 || grade > lowestScoreByGrade.length) refuse("err.pe.emp.adj_grade_overflow");
  evaluation.WriteDWord("Final", "Grade Adjustment", gradeAdjustment);
  evaluation.WriteDWord("", "Final Grade", grade);
}

/**
 * Runs as the `write` of ReexamPlan. Goals and plans carry separate states, "State" and "_State",
 * and both have to be set.
 */
function startGoals(evaluation: CConfig): void {
  for (const id of goalIdsOf(evaluation)) evaluation.WriteDWord(`Goals\\${id}`, "State", goalStates.ONGOING);
  for (const [, plan] of plansOf(evaluation)) plan.WriteDWord("", "_State", goalStates.ONGOING);
}

/**
 * The steps are chained through their states: the `newState` of one is the `state` of a later one.
 * Both rejections of the plan lead back to nPLANING, so the employee submits it again and it
 * passes both approvals anew. A rejected final evaluation goes back only to the manager.
 * ReexamPlan ends in nFIRST_HALF, which no step accepts; findCurrentState leads out of it.
 */
export const evaluationStepsNotSavableAsDraft: Record<string, EvaluationStep> = {
  SubmitPlan: {
    state: evaluationStates.nPLANING,
    role: "employee",
    check: requireCompletePlan,
    approved: { newState: evaluationStates.nPLAN_SUBMITTED, logEntryType: logEntryTypes.nSUBMIT_PLAN },
  },
  ApprovePlan: {
    state: evaluationStates.nPLAN_SUBMITTED,
    role: "manager",
    approved: { newState: evaluationStates.nPLAN_REEXAMINING, logEntryType: logEntryTypes.nAPPROVE_PLAN },
    rejected: { newState: evaluationStates.nPLANING, logEntryType: logEntryTypes.nREJECT_PLAN },
  },
  ReexamPlan: {
    state: evaluationStates.nPLAN_REEXAMINING,
    role: "second",
    write: startGoals,
    approved: { newState: evaluationStates.nFIRST_HALF, logEntryType: logEntryTypes.nREEXAM_PLAN },
    rejected: { newState: evaluationStates.nPLANING, logEntryType: logEntryTypes.nREJECT_PLAN_REEXAM },
  },
  ApproveFinal: {
    state: evaluationStates.nFINAL_SUBMITTED,
    role: "second",
    write: adjustGrade,
    approved: { newState: evaluationStates.nFINAL_CONFIRM, logEntryType: logEntryTypes.nAPRROVE_FINAL },
    rejected: { newState: evaluationStates.nFINAL_MGR, logEntryType: logEntryTypes.nREJECT_FINAL },
  },
  DoHrConfirmation: {
    state: evaluationStates.nHR_CONFIRM,
    role: "clerk",
    approved: { newState: evaluationStates.nCLOSED, logEntryType: logEntryTypes.nCONFIRM_HR },
  },
};

/** Steps with a draft that can be saved before it is submitted. */
export const evaluationStepsSavableAsDraft: Record<string, EvaluationStep & { approved: StateTransition }> = {
  MidtermSelfAsse: {
    state: evaluationStates.nMIDTERM_SELF,
    role: "employee",
    write: makeReportWriter("Midterm", "Self-assessment"),
    approved: { newState: evaluationStates.nMIDTERM_MGR, logEntryType: logEntryTypes.nSUBMIT_MIDTERM_SELF },
  },
  MidtermMgrEval: {
    state: evaluationStates.nMIDTERM_MGR,
    role: "manager",
    write: makeReportWriter("Midterm", "Manager Evaluation"),
    approved: { newState: evaluationStates.nSECOND_HALF, logEntryType: logEntryTypes.nSUBMIT_MIDTERM_MGR },
  },
  FinalSelfAsse: {
    state: evaluationStates.nFINAL_SELF,
    role: "employee",
    write: makeReportWriter("Final", "Self-assessment"),
    check: requireClosedProjects,
    approved: { newState: evaluationStates.nFINAL_MGR, logEntryType: logEntryTypes.nSUBMIT_FINAL_SELF },
  },
  FinalMgrEval: {
    state: evaluationStates.nFINAL_MGR,
    role: "manager",
    write: writeManagerEvaluation,
    check: requireAllowedAdjustment,
    approved: { newState: evaluationStates.nFINAL_SUBMITTED, logEntryType: logEntryTypes.nSUBMIT_FINAL_MGR },
  },
  FinalConfirm: {
    state: evaluationStates.nFINAL_CONFIRM,
    role: "employee",
    // Merges the whole "Confirm" subtree into "Final", where the report writers store a single
    // text.
    write: (evaluation, body) => evaluation.Import("Final", body.getSubkeyOrEmpty("Confirm")),
    approved: { newState: evaluationStates.nHR_CONFIRM, logEntryType: logEntryTypes.nCONFIRM_FINAL },
  },
};

/** The first half ends when the mid-term evaluation begins, the second half when the final one begins. */
export function findCurrentState(state: number, periodState: number): number {
  // Uses `>=` so that a period which has moved on still counts. An evaluation in nFIRST_HALF with
  // period state 5 gets nMIDTERM_SELF, so the mid-term steps aren't skipped. Other states are
  // returned unchanged, and nothing is stored here.
  if (state === evaluationStates.nFIRST_HALF && periodState >= 3) return evaluationStates.nMIDTERM_SELF;
  return state === evaluationStates.nSECOND_HALF && periodState >= 5 ? evaluationStates.nFINAL_SELF : state;
}

/** The person who acts next in each state, and the cause in their to-do: 1 submit, 2 edit, 3 approve. */
export const nextRoleAndCauseByState: Record<
  number,
  readonly [role: Exclude<EvaluationRole, "head" | "creator">, cause: number]
> = {
  [evaluationStates.nPLANING]: ["employee", 1],
  [evaluationStates.nPLAN_SUBMITTED]: ["manager", 3],
  [evaluationStates.nPLAN_REEXAMINING]: ["second", 3],
  [evaluationStates.nMIDTERM_SELF]: ["employee", 2],
  [evaluationStates.nMIDTERM_MGR]: ["manager", 2],
  [evaluationStates.nFINAL_SELF]: ["employee", 2],
  [evaluationStates.nFINAL_MGR]: ["manager", 2],
  [evaluationStates.nFINAL_SUBMITTED]: ["second", 3],
  [evaluationStates.nFINAL_CONFIRM]: ["employee", 2],
  [evaluationStates.nHR_CONFIRM]: ["clerk", 3],
};
/**
 * Lies outside the causes 1 to 3 of the table above, because a rejection leads back to a state
 * such as nPLANING whose normal cause is another one.
 */
export const todoCauseAfterRejection = 4;
