/** Records of employees' goals, projects and routines, with methods for third-party pages. */
import {
  BIT_EDIT,
  BIT_MANAGE,
  BITS_READ,
  bool,
  type CConfig,
  CDiscuss,
  computed,
  day,
  defineRecord,
  double,
  dword,
  type Id,
  key,
  qword,
  rows,
  SortTable,
  text,
  time,
  withRights,
} from "#records";
import { planStates } from "../codes.ts";
import { evaluationStatusTitleOf } from "../texts.ts";
import { completionPercentageColumn, goalColumns, projectColumns, routineColumns } from "./columns.ts";
import { planSortKeyOf } from "./plans.ts";
import {
  cumulatedValuesColumn,
  makeEvaluationRows,
  type RoutineEvaluationRow,
  scoresByPeriodColumn,
} from "./routine-periods.ts";

/**
 * The three rights share one prefix and differ in their bits. CEmpGoal, CProject and CRoutine take
 * the same object, so a change here reaches all three classes.
 */
const planRights = {
  GoalSchdCanManage: ["#hr.pe.emp.goal.schd.", BIT_MANAGE],
  GoalSchdCanEdit: ["#hr.pe.emp.goal.schd.", BIT_EDIT],
  GoalSchdCanRead: ["#hr.pe.emp.goal.schd.", BITS_READ],
} as const;

/**
 * The ID comes from the key under which the record was imported, not from a stored value. A number
 * is exact up to 2^53 - 1, so this suits the dword IDs of goals and plans; evaluation IDs are
 * qwords and stay strings.
 */
const numericIdColumn = computed((_, id) => Number(id));

/** Evaluation status of a routine. Undefined while the routine is still being planned. */
export const evaluationStatusOf = (tree: CConfig): number | undefined =>
  tree.IsValueExist("", "EvalStatus") && dword.readAt(tree, "", "State") !== planStates.PREPARING
    ? dword.readAt(tree, "", "EvalStatus")
    : undefined;

const planColumns = { stId: key(), stNumber: text("Number"), stName: text("Name"), nState: dword("State") };
/**
 * The final score is left out on purpose of sharing: CPartEmpGoal adds it as a dword, CEmpGoal as
 * a double.
 */
const projectRowColumns = {
  ...planColumns,
  nPM: dword("PM"),
  nWeight: dword("Weight"),
  stBegin: day("Begin"),
  stSchdEnd: day("SchdEnd"),
  stActualEnd: day("ActualEnd"),
};
/**
 * Like the project columns, these lack the score, because its stored type differs between the two
 * records that spread them.
 */
const routineRowColumns = {
  ...planColumns,
  nWeight: dword("Weight"),
  stBegin: day("Begin"),
  stCurrPrdEnd: day("CurrPrdEnd"),
  nTotalReviewers: dword("TotalReviewers"),
};

/**
 * Scores of single plans are read as dwords here, whereas CEmpGoal reads them as doubles. The
 * goal's own weighted score is a double in both.
 */
export class CPartEmpGoal extends defineRecord({
  nId: numericIdColumn,
  _nState: dword("_State"),
  _nWeightedScore: double("_WeightedScore"),
  gProject: rows("Project", { ...projectRowColumns, nFinalScore: dword("FinalScore") }, "index"),
  gRoutine: rows("Routine", { ...routineRowColumns, nWeightedScore: dword("WeightedScore") }, "index"),
}) {}

/**
 * Properties spread from goalColumns replace earlier ones of the same name. The uplink values lie
 * in a subkey, hence the paths with a backslash.
 */
const GoalRecordBase = defineRecord({
  nId: numericIdColumn,
  _nState: dword("_State"),
  _nWeightedScore: double("_WeightedScore"),
  gProject: rows("Project", { ...projectRowColumns, nFinalScore: double("FinalScore") }),
  gRoutine: rows("Routine", {
    ...routineRowColumns,
    stSchdEnd: day("SchdEnd"),
    nWeightedScore: double("WeightedScore"),
    stEvalStatus: computed((tree) => {
      // The comparison with undefined matters: status 0 is a real status and gets its title, while
      // a routine in preparation or without a stored status gets an empty text.
      const evaluationStatus = evaluationStatusOf(tree);
      return evaluationStatus === undefined ? "" : evaluationStatusTitleOf(evaluationStatus);
    }),
  }),
  ...goalColumns,
  stUpLinkProcID: qword("Uplink\\ProcID"),
  nUpLinkGoalID: dword("Uplink\\GoalID"),
});

export class CEmpGoal extends withRights(GoalRecordBase, {
  BasicCanEdit: ["#hr.pe.emp.goal.basic.", BIT_EDIT],
  ...planRights,
}) {
  /** Returns the projects as rows, sorted by number. */
  GetProject() {
    // Cells 0 to 9 are the values in the order listed, and the sort key follows as cell 10. A cell
    // inserted before it shifts the key, so the column number in the sort below must change with
    // it.
    const projectRows = this.gProject.map((plan) => {
      const { stId, stNumber, stName, nState, nPM, nWeight, stBegin, stSchdEnd, stActualEnd, nFinalScore } = plan;
      const projectDays = [stBegin, stSchdEnd, stActualEnd];
      return [stId, stNumber, stName, nState, nPM, nWeight, ...projectDays, nFinalScore, planSortKeyOf(stNumber)];
    });
    // Sorts in place by the key derived from the number, not by the number's own text in column 1.
    SortTable(projectRows, [{ col: 10 }]);
    return projectRows;
  }
  /** Returns the routines as rows, sorted by number. */
  GetRoutine() {
    // Nine values fill cells 0 to 8, the sort key is cell 9 and the status title cell 10. The
    // title stands after the key, so it doesn't move the sort column.
    const routineRows = this.gRoutine.map((plan) => {
      const { stId, stNumber, stName, nState, nWeight, stBegin, stCurrPrdEnd, nTotalReviewers, nWeightedScore } = plan;
      const cells = [stId, stNumber, stName, nState, nWeight, stBegin, stCurrPrdEnd, nTotalReviewers, nWeightedScore];
      return [...cells, planSortKeyOf(stNumber), plan.stEvalStatus];
    });
    SortTable(routineRows, [{ col: 9 }]);
    return routineRows;
  }
  /**
   * Hands out the record's own array, unsorted and not copied. A caller that changes it changes
   * the record.
   */
  GetProjectJsonArr() {
    return this.gProject;
  }
  GetRoutineJsonArr() {
    return this.gRoutine;
  }
}

/**
 * A record without this subkey still gets a discussion object, built from an empty tree, so pages
 * needn't check for it.
 */
const discussionColumn = computed((tree) => new CDiscuss(tree.getSubkeyOrEmpty("Diz")));

/**
 * bExistRating tests whether the value is present, so a stored rating of 0 counts as existing.
 */
const ProjectRecordBase = defineRecord({
  nId: numericIdColumn,
  _nType: dword("_Type"),
  _stTimestamp: time("_Timestamp"),
  _stCreateTime: time("_CreateTime"),
  _nState: dword("_State"),
  _nFinalScore: double("_FinalScore"),
  _bIsCoWorker: bool("_IsCoWorker"),
  bExistRating: computed((tree) => tree.IsValueExist("", "_Rating")),
  _nRating: dword("_Rating"),
  ...projectColumns,
  stActualEnd: day("ActualEnd"),
  nPercentage: completionPercentageColumn,
  nQuality: dword("Quality"),
  nQuantity: double("Quantity"),
  stPerformance: text("Performance"),
  iDiz: discussionColumn,
});

/** A task that is done once. */
export class CProject extends withRights(ProjectRecordBase, planRights) {}

/**
 * The columns are an array here, so a row is an array of five cells instead of an object. iDRec in
 * CRoutine's base appends true and false as cells 5 and 6.
 */
const progressEntriesColumn = rows(
  "DRec",
  [key(), double("Delta"), text("Desc"), day("Occurrence Day"), time("_Post Time")],
  "index",
);

const RoutineTaskRecordBase = defineRecord({
  nId: numericIdColumn,
  _nType: dword("_Type"),
  _stCreateTime: time("_CreateTime"),
  _nState: dword("_State"),
  _stAvaPrdEndList: text("_AvaPrdEndLst"),
  _stCurrPrdEnd: day("_CurrPrdEnd"),
  _nTotalReviewers: dword("_TotalReviewers"),
  _nWeightedScore: double("_WeightedScore"),
  _bIsReviewer: bool("_IsReviewer"),
  _bOverwriteMode: bool("_OverwriteMode"),
  iScores: scoresByPeriodColumn,
  iCumuValues: cumulatedValuesColumn,
  ...routineColumns,
  bExistDRec: computed((tree) => tree.IsSubkeyExist("DRec")),
  iDRec: computed((tree) => ({
    _nState: dword.readAt(tree, "DRec", "_State"),
    gDetailMsg: progressEntriesColumn.read(tree, "").map((row) => [...row, true, false]),
  })),
  iDiz: discussionColumn,
});

/** A recurring task. It is evaluated at the end of each period. */
export class CRoutine extends withRights(RoutineTaskRecordBase, planRights) {
  /**
   * Both fields use "declare", which emits no initialiser. An ordinary field would be reset to
   * undefined after the base constructor had finished. They have values once Import has run.
   */
  declare gnAvaPrdEndList: string[]; // ends of the periods that can be evaluated
  declare gEvaList: RoutineEvaluationRow[]; // rows with the evaluations of these periods

  /**
   * The order counts: the base fills the columns, the list is split from one of them, and the
   * evaluation rows are then built from the list, the scores and the cumulated values.
   */
  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    // Splitting an empty text would give [""], and thus a row for a period that doesn't exist.
    // "100,200" gives ["100", "200"].
    this.gnAvaPrdEndList = this._stAvaPrdEndList === "" ? [] : this._stAvaPrdEndList.split(",");
    this.gEvaList = makeEvaluationRows(this);
  }
}
