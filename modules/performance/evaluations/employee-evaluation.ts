/** The evaluation of one employee in one period, with the goals that it is about. */
import {
  BIT_EDIT,
  BIT_MANAGE,
  BITS_READ,
  bool,
  type CConfig,
  computed,
  defineRecord,
  double,
  dword,
  exists,
  type Id,
  key,
  nested,
  pathSegments,
  qword,
  readColumns,
  rows,
  signed,
  text,
  time,
  type ValuesOf,
  withRights,
} from "#records";
import { evaluationStates, goalStates, overallStateOf, phaseOf, planTypes } from "../codes.ts";
import { planSortKeyOf, sortRowsByColumn } from "../goals/plans.ts";
import { evaluationStatusOf } from "../goals/records.ts";
import { evaluationStatusTitleOf } from "../texts.ts";
import { employeeEvaluationColumns } from "./records.ts";

/** Reads a list that is stored as one text. Third-party pages expect pairs of value and text. */
const readDevelopmentItems = (tree: CConfig, name: string): [string, string][] =>
  pathSegments(text.readAt(tree, "Personal Development", name)).map((item) => [item, item]);

/**
 * Cells in order: id, type, number, name, state, weight, score, sort key, status.
 */
type PlanRow = (string | number)[];

/** The score is "" until somebody has evaluated the routine. */
function readRoutineResult(plan: CConfig): [score: number | "", status: string] {
  // The status may be undefined or 0, and the two differ. Both leave the score empty, but 0 still
  // gets a title, while undefined gives "".
  const evaluationStatus = evaluationStatusOf(plan);
  return [
    evaluationStatus ? double.readAt(plan, "", "WeightedScore") : "",
    evaluationStatus === undefined ? "" : evaluationStatusTitleOf(evaluationStatus),
  ];
}

/**
 * Projects keep their score under another name and have no evaluation status. The empty status
 * gives their rows the same shape as those of routines.
 */
const readProjectResult = (plan: CConfig): [score: number, status: ""] => [double.readAt(plan, "", "FinalScore"), ""];

/** Returns the goal's projects and routines, sorted by number. */
function makePlanRows(goal: CConfig): PlanRow[] {
  // Pairs each subkey with its type number and the function that reads its result. `as const`
  // keeps the entries as tuples, so that each member has its own type in the callback.
  const planTypesWithReaders = [
    ["Project", planTypes.PROJECT, readProjectResult],
    ["Routine", planTypes.ROUTINE, readRoutineResult],
  ] as const;
  const planRows = planTypesWithReaders.flatMap(([subkey, type, resultOf]) =>
    rows(subkey, [key(), text("Number"), text("Name"), dword("State"), dword("Weight"), computed(resultOf)])
      .read(goal, "")
      .map(([id, number, name, state, weight, [score, status]]): PlanRow => {
        // The result arrives as one pair and is spread over cells 6 and 8, with the sort key
        // between them at 7.
        return [id, type, number, name, state, weight, score, planSortKeyOf(number), status];
      }),
  );
  // Projects and routines come from separate subkeys, so without this sort all projects would
  // precede all routines. The 7 must remain the index of the sort key in the rows above.
  return sortRowsByColumn(planRows, 7);
}

/**
 * The paths are relative to the subkey of one goal. The plans are computed from that same subtree.
 */
const goalColumns = {
  nId: key(),
  stNumber: text("Number"),
  stName: text("Name"),
  stDesc: text("Desc"),
  stCriteria: text("Criteria"),
  nState: dword("State"),
  nManager: dword("Manager"),
  nPercentage: dword("Percentage"),
  bExistUpLink: exists("Uplink"),
  iUpLink: nested("Uplink", { stProcID: qword("ProcID"), nGoalID: dword("GoalID") }),
  nWeightedScore: double("WeightedScore"),
  nDurationDays: dword("DurationDays"),
  ggmixPlan: computed(makePlanRows),
};
type Goal = ValuesOf<typeof goalColumns>;

/** The goals by their ids. */
const goalsByIdColumn = computed((tree): Record<string, Goal> => {
  // An evaluation without goals gives an empty object, so the methods below need no check for it.
  const goalsTree = tree.getSubkeyOrEmpty("Goals");
  const goalIds = goalsTree.listSubkeyNames(false);
  // The subkey's name is both the member's name and the goal's `nId`. `GetGoals` relies on the two
  // being equal.
  return Object.fromEntries(
    goalIds.map((name) => [name, readColumns(goalColumns, goalsTree.ObtainSubkey(name), name)]),
  );
});

/**
 * `bExistHaveOneonone` tells whether the question about the one-on-one talk was answered at all,
 * which `bHaveOneonone` alone can't show, as a stored "no" and a missing value would look alike.
 */
const EvaluationRecordBase = defineRecord({
  stSeq: key(),
  ...employeeEvaluationColumns,
  n1rdTrustee: dword("1rd Trustee"),
  n2rdTrustee: dword("2rd Trustee"),
  iPersonalDev: computed((tree) => ({
    Competencytobeimproved: readDevelopmentItems(tree, "Competency to be improved"),
    AnnualImprovementPlan: text.readAt(tree, "Personal Development", "Annual Improvement Plan"),
    Requiredtraining: readDevelopmentItems(tree, "Required training"),
    Assessment: text.readAt(tree, "Personal Development", "Assessment"),
    Remarks: text.readAt(tree, "Personal Development", "Remarks"),
  })),
  gOperations: rows(
    "Operations",
    [key(), dword("Type"), dword("Operator"), dword("As a delegation of"), time("Timestamp"), text("Comments")],
    "index",
  ),
  iGoals: goalsByIdColumn,
  iMidterm: nested("Midterm", {
    stSelfassessment: text("Self-assessment"),
    stManagerEvaluation: text("Manager Evaluation"),
  }),
  iFinal: nested("Final", {
    stSelfassessment: text("Self-assessment"),
    stManagerEvaluation: text("Manager Evaluation"),
    _nSystemScore: double("System Score"),
    _nDptAdjScore: double("Dpt. Adj. Score"),
    nScoreAdjustment: double("Score Adjustment"),
    Evaluation: nested("Evaluation", {
      nPerformance: dword("Performance"),
      nAttitude: dword("Attitude"),
      nKnowledge: dword("Knowledge"),
      nSkill: dword("Skill"),
      nDisciplined: dword("Disciplined"),
    }),
    nSystemGrade: dword("System Grade"),
    nGradeAdjustment: signed("Grade Adjustment"),
    bExistHaveOneonone: computed((tree) => tree.IsValueExist("", "Have One-on-one")),
    bHaveOneonone: bool("Have One-on-one"),
    stEmployeeFeedback: text("Employee Feedback"),
  }),
});

type GoalRow = (string | number | boolean | PlanRow[])[];

/**
 * Each entry pairs a path of rights with the bits to check. Basic data, scores and goals have
 * separate paths, so one can be open to a user while another is not.
 */
export class CEmployeCheck extends withRights(EvaluationRecordBase, {
  EmpCheckCanEdit: ["#hr.pe.emp.", BIT_EDIT],
  EmpCheckCanManage: ["#hr.pe.emp.", BIT_MANAGE],
  BasicCanEdit: ["#hr.pe.emp.basic.", BIT_EDIT],
  BasicCanRead: ["#hr.pe.emp.basic.", BITS_READ],
  ScoreCanManage: ["#hr.pe.emp.score.", BIT_MANAGE],
  ScoreCanEdit: ["#hr.pe.emp.score.", BIT_EDIT],
  ScoreCanRead: ["#hr.pe.emp.score.", BITS_READ],
  EmpGoalCanEdit: ["#hr.pe.emp.goal.", BIT_EDIT],
  EmpGoalCanManage: ["#hr.pe.emp.goal.", BIT_MANAGE],
  EmpGoalCanRead: ["#hr.pe.emp.goal.", BITS_READ],
}) {
  // ---- goals ----

  private makeGoalRows(isIncluded: (state: number) => boolean): GoalRow[] {
    const goals = Object.values(this.iGoals).filter(({ nState }) => isIncluded(nState));
    // Ids are texts, so they are compared as numbers; as texts, "10" would come before "9".
    goals.sort((a, b) => Number(a.nId) - Number(b.nId));
    return goals.map((goal) => {
      const { nId, stNumber, stName, stDesc, nState, nManager, nPercentage, nWeightedScore, bExistUpLink } = goal;
      const cells = [nId, stNumber, stName, stDesc, nState, nManager, nPercentage, nWeightedScore, bExistUpLink];
      // Two empty cells follow the nine values, which puts the plans at index 11. Code that reads
      // cells by position depends on them.
      return [...cells, "", "", goal.ggmixPlan];
    });
  }
  /** Returns all goals as rows, with their plans. */
  GetGoals(): GoalRow[] {
    // Adds the duration as cell 12, which the rows of the other two methods lack. The lookup can't
    // miss, because cell 0 is the name under which the goal is stored.
    return this.makeGoalRows(() => true).map((row) => [...row, this.iGoals[String(row[0])]!.nDurationDays]);
  }
  /** Returns the goals that are being prepared or worked on, as rows. */
  GetOnGoingGoals(): GoalRow[] {
    return this.makeGoalRows((state) => state === goalStates.PREPARING || state === goalStates.ONGOING);
  }
  GetCloseGoals(): GoalRow[] {
    return this.makeGoalRows((state) => state === goalStates.CLOSED);
  }
  GetGoalsJsonArr(): Goal[] {
    // Returns the goal objects themselves, not copies, so changing one changes the record.
    return Object.values(this.iGoals);
  }
  GetOnGoingGoalIds(): string[] {
    // Stricter than `GetOnGoingGoals`: goals in preparation are left out here.
    const ongoingGoals = this.GetGoalsJsonArr().filter(({ nState }) => nState === goalStates.ONGOING);
    return ongoingGoals.map(({ nId }) => nId);
  }
  /** Returns the goal of another evaluation to which this goal is linked. */
  GetGoalUpLinkById(id: Id) {
    // Accepts the id as a number or a text. An unknown id gives null.
    const linkedGoal = this.iGoals[String(id)]?.iUpLink;
    return linkedGoal ? { stProcessId: linkedGoal.stProcID, nGoalId: linkedGoal.nGoalID } : null;
  }

  // ---- state ----

  IsPrepering(): boolean {
    // Compares the low byte only, so each preparing phase counts: `nPLANING` is 0x101, and 0x101 &
    // 255 = 1.
    return overallStateOf(this.nState) === evaluationStates.nPREPARING;
  }
  IsOnGoing(): boolean {
    // True in the phases 4 to 8, whose states end in 03, such as 0x403 and 0x803, and for the
    // plain state 3.
    return overallStateOf(this.nState) === evaluationStates.nONGOING;
  }
  IsPreperingOrOnGoing(): boolean {
    return this.IsPrepering() || this.IsOnGoing();
  }
  /** True from the mid-term evaluation on, except in the second half of the period. */
  ShouldShowAnyGoal(): boolean {
    // The phase is the high byte: 5 for the employee's mid-term part and 7 for the second half. So
    // 0x603 gives 6 and true, while 0x403 gives 4 and 0x703 gives 7, both false. A state without a
    // phase gives 0 and is false, too.
    const phase = phaseOf(this.nState);
    return phase >= phaseOf(evaluationStates.nMIDTERM_SELF) && phase !== phaseOf(evaluationStates.nSECOND_HALF);
  }
}
