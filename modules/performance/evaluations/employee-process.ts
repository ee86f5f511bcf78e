/** The evaluation of one employee in one period, with the goals that it is about. */
import {
  BIT_EDIT,
  BIT_MANAGE,
  BITS_READ,
  bool,
  type CConfig,
  computed,
  double,
  dword,
  exists,
  type Fields,
  type Id,
  key,
  nested,
  qword,
  readColumns,
  record,
  rows,
  signed,
  pathSegments,
  text,
  time,
  withRights,
} from "#records";
import { coarseStateOf, HREMPCHECKSTATUS, HREMPGOALSSTATUS, HREMPPLANTYPE, phaseOf } from "../codes.ts";
import { byNumber, GetPlanSortNumber } from "../goals/plans.ts";
import { statusOf } from "../goals/records.ts";
import { evaluationStatus } from "../texts.ts";
import { employee } from "./records.ts";

/** A list that travels as one line; editors have each item twice. */
const items = (tree: CConfig, name: string): [string, string][] =>
  pathSegments(tree.ReadString("Personal Development", name)).map((item) => [item, item]);

/**
 * One plan as cells: id, type, number, name, state, weight, score, sort number, status. The order
 * must match what `plansOf` builds.
 */
type PlanRow = (string | number)[];

/** A routine has a score once somebody has evaluated it. */
function routineEnd(plan: CConfig): [score: number | "", status: string] {
  // Undefined means that no status was found, and the text stays empty. A status of 0 does get a
  // text, but no score, because the score depends on a status other than 0.
  const status = statusOf(plan);
  return [status ? plan.ReadDouble("", "WeightedScore") : "", status === undefined ? "" : evaluationStatus(status)];
}

/**
 * Returns a pair like `routineEnd`, so that `plansOf` can treat both kinds alike. The status of a
 * project is always empty.
 */
const projectEnd = (plan: CConfig): [score: number, status: ""] => [plan.ReadDouble("", "FinalScore"), ""];

/** Projects and routines together, by their numbers. */
function plansOf(goal: CConfig): PlanRow[] {
  // A further kind of plan would need its subkey, its type number and a function that returns a
  // score and a status.
  const kinds = [
    ["Project", HREMPPLANTYPE.PROJECT, projectEnd],
    ["Routine", HREMPPLANTYPE.ROUTINE, routineEnd],
  ] as const;
  // Reads one list for each kind and joins them: two projects and three routines give five rows,
  // with the projects first until they are sorted.
  const list = kinds.flatMap(([kind, type, endOf]) =>
    rows(kind, [key(), text("Number"), text("Name"), dword("State"), dword("Weight"), computed(endOf)])
      .read(goal, "")
      .map(([id, number, name, state, weight, [score, status]]): PlanRow => {
        // The type is inserted after the id because the tree holds it only as the name of the
        // subkey. The sort number goes to index 7.
        return [id, type, number, name, state, weight, score, GetPlanSortNumber(number), status];
      }),
  );
  // Sorts by the cell at index 7, so moving cells in the row means changing this number as well.
  return byNumber(list, 7);
}

/**
 * Describes one goal, with paths that start at the goal's own subkey. `ggmixPlan` has no stored
 * value of its own; it is built from the subkeys for projects and routines.
 */
const goal = {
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
  ggmixPlan: computed(plansOf),
};
type Goal = Fields<typeof goal>;

/** In the order of the tree. */
const goals = computed((tree): Record<string, Goal> => {
  const below = tree.ObtainSubkeyIfExist("Goals");
  const names = below.GetAllSubkeys(false);
  // The name is used twice, as the member's name and as the key that becomes `nId`. Lookups by id
  // in the class below depend on this.
  return Object.fromEntries(names.map((name) => [name, readColumns(goal, below.ObtainSubkey(name), name)]));
});

/**
 * The record of the whole evaluation: the columns shared with `employee`, then the trustees,
 * personal development, log, goals and the two assessments. Personal development is computed
 * because two of its members are lists that are split from a single text.
 */
const process = record({
  stSeq: key(),
  ...employee,
  n1rdTrustee: dword("1rd Trustee"),
  n2rdTrustee: dword("2rd Trustee"),
  iPersonalDev: computed((tree) => ({
    Competencytobeimproved: items(tree, "Competency to be improved"),
    AnnualImprovementPlan: tree.ReadString("Personal Development", "Annual Improvement Plan"),
    Requiredtraining: items(tree, "Required training"),
    Assessment: tree.ReadString("Personal Development", "Assessment"),
    Remarks: tree.ReadString("Personal Development", "Remarks"),
  })),
  gOperations: rows(
    "Operations",
    [key(), dword("Type"), dword("Operator"), dword("As a delegation of"), time("Timestamp"), text("Comments")],
    "index",
  ),
  iGoals: goals,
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

/**
 * A cell may itself be a table: the plans of a goal stay together in one cell.
 */
type GoalRow = (string | number | boolean | PlanRow[])[];

/**
 * The rights are split by part of the evaluation. Editing and managing are separate bits, so a
 * check for one doesn't stand for the other.
 */
export class CEmployeCheck extends withRights(process, {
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

  private goalRows(isMeant: (state: number) => boolean): GoalRow[] {
    // Filtering makes a new array, so the sort below leaves `iGoals` as it is.
    const list = Object.values(this.iGoals).filter(({ nState }) => isMeant(nState));
    // Converts the ids because they are texts: goal 2 has to come before goal 10.
    list.sort((a, b) => Number(a.nId) - Number(b.nId));
    return list.map((one) => {
      const { nId, stNumber, stName, stDesc, nState, nManager, nPercentage, nWeightedScore, bExistUpLink } = one;
      const shown = [nId, stNumber, stName, stDesc, nState, nManager, nPercentage, nWeightedScore, bExistUpLink];
      // The two empty cells keep the plans at index 11, after nine values at 0 to 8.
      return [...shown, "", "", one.ggmixPlan];
    });
  }
  GetGoals(): GoalRow[] {
    // Only these rows have a 13th cell, the duration in days. The goal is found again by cell 0,
    // so that cell must remain the id.
    return this.goalRows(() => true).map((row) => [...row, this.iGoals[String(row[0])]!.nDurationDays]);
  }
  GetOnGoingGoals(): GoalRow[] {
    // Goals in preparation count as ongoing here, though not in `GetOnGoingGoalIds`.
    return this.goalRows((state) => state === HREMPGOALSSTATUS.PREPARING || state === HREMPGOALSSTATUS.ONGOING);
  }
  GetCloseGoals(): GoalRow[] {
    return this.goalRows((state) => state === HREMPGOALSSTATUS.CLOSED);
  }
  GetGoalsJsonArr(): Goal[] {
    // Gives the goals as objects with named members, neither filtered nor sorted by this method.
    return Object.values(this.iGoals);
  }
  GetOnGoingGoalIds(): string[] {
    // Accepts a single state, so the result may be shorter than the rows of `GetOnGoingGoals`.
    const ongoing = this.GetGoalsJsonArr().filter(({ nState }) => nState === HREMPGOALSSTATUS.ONGOING);
    return ongoing.map(({ nId }) => nId);
  }
  /** To which process and goal this one leads. */
  GetGoalUpLinkById(id: Id) {
    // The id is turned into a text first, because the goals are stored under text names. If no
    // goal has this id, the result is null.
    const link = this.iGoals[String(id)]?.iUpLink;
    // Renames the members: callers get `stProcessId` and `nGoalId`, not the names in the goal's
    // columns.
    return link ? { stProcessId: link.stProcID, nGoalId: link.nGoalID } : null;
  }

  // ---- how far it is ----

  IsPrepering(): boolean {
    // Ignores the phase, so different phases with the same coarse state give the same answer.
    return coarseStateOf(this.nState) === HREMPCHECKSTATUS.nPREPARING;
  }
  IsOnGoing(): boolean {
    return coarseStateOf(this.nState) === HREMPCHECKSTATUS.nONGOING;
  }
  IsPreperingOrOnGoing(): boolean {
    // False for evaluations in any other coarse state, such as closed ones.
    return this.IsPrepering() || this.IsOnGoing();
  }
  /** From the mid-term evaluation on, but for the second half. */
  ShouldShowAnyGoal(): boolean {
    const phase = phaseOf(this.nState);
    // Relies on phases being numbered in the order of the process. The second half comes after the
    // mid-term evaluation and would pass the first comparison, so it has to be excluded by name.
    return phase >= phaseOf(HREMPCHECKSTATUS.nMIDTERM_SELF) && phase !== phaseOf(HREMPCHECKSTATUS.nSECOND_HALF);
  }
}
