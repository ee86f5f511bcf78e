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
  double,
  dword,
  type Id,
  key,
  qword,
  record,
  rows,
  SortTable,
  text,
  time,
  withRights,
} from "#records";
import { HREMPROUTINESTATUS } from "../codes.ts";
import { evaluationStatusTitle } from "../texts.ts";
import { completion, goalColumns, projectColumns, routineColumns } from "./columns.ts";
import { GetPlanSortNumber } from "./plans.ts";
import { cumulatedValues, evaluationRows, type RoutineEvaluationRow, scores } from "./routine-periods.ts";

const planRights = {
  GoalSchdCanManage: ["#hr.pe.emp.goal.schd.", BIT_MANAGE],
  GoalSchdCanEdit: ["#hr.pe.emp.goal.schd.", BIT_EDIT],
  GoalSchdCanRead: ["#hr.pe.emp.goal.schd.", BITS_READ],
} as const;

const numericId = computed((_, id) => Number(id));

/** Evaluation status of a routine. Undefined while the routine is still being planned. */
export const evaluationStatusOf = (tree: CConfig): number | undefined =>
  tree.IsValueExist("", "EvalStatus") && tree.ReadDWord("", "State") !== HREMPROUTINESTATUS.PREPARING
    ? tree.ReadDWord("", "EvalStatus")
    : undefined;

const planColumns = { stId: key(), stNumber: text("Number"), stName: text("Name"), nState: dword("State") };
const projectRow = {
  ...planColumns,
  nPM: dword("PM"),
  nWeight: dword("Weight"),
  stBegin: day("Begin"),
  stSchdEnd: day("SchdEnd"),
  stActualEnd: day("ActualEnd"),
};
const routineRow = {
  ...planColumns,
  nWeight: dword("Weight"),
  stBegin: day("Begin"),
  stCurrPrdEnd: day("CurrPrdEnd"),
  nTotalReviewers: dword("TotalReviewers"),
};

export class CPartEmpGoal extends record({
  nId: numericId,
  _nState: dword("_State"),
  _nWeightedScore: double("_WeightedScore"),
  gProject: rows("Project", { ...projectRow, nFinalScore: dword("FinalScore") }, "index"),
  gRoutine: rows("Routine", { ...routineRow, nWeightedScore: dword("WeightedScore") }, "index"),
}) {}

const goal = record({
  nId: numericId,
  _nState: dword("_State"),
  _nWeightedScore: double("_WeightedScore"),
  gProject: rows("Project", { ...projectRow, nFinalScore: double("FinalScore") }),
  gRoutine: rows("Routine", {
    ...routineRow,
    stSchdEnd: day("SchdEnd"),
    nWeightedScore: double("WeightedScore"),
    stEvalStatus: computed((tree) => {
      const status = evaluationStatusOf(tree);
      return status === undefined ? "" : evaluationStatusTitle(status);
    }),
  }),
  ...goalColumns,
  stUpLinkProcID: qword("Uplink\\ProcID"),
  nUpLinkGoalID: dword("Uplink\\GoalID"),
});

export class CEmpGoal extends withRights(goal, {
  BasicCanEdit: ["#hr.pe.emp.goal.basic.", BIT_EDIT],
  ...planRights,
}) {
  GetProject() {
    const list = this.gProject.map((plan) => {
      const { stId, stNumber, stName, nState, nPM, nWeight, stBegin, stSchdEnd, stActualEnd, nFinalScore } = plan;
      const days = [stBegin, stSchdEnd, stActualEnd];
      return [stId, stNumber, stName, nState, nPM, nWeight, ...days, nFinalScore, GetPlanSortNumber(stNumber)];
    });
    SortTable(list, [{ col: 10 }]);
    return list;
  }
  GetRoutine() {
    const list = this.gRoutine.map((plan) => {
      const { stId, stNumber, stName, nState, nWeight, stBegin, stCurrPrdEnd, nTotalReviewers, nWeightedScore } = plan;
      const shown = [stId, stNumber, stName, nState, nWeight, stBegin, stCurrPrdEnd, nTotalReviewers, nWeightedScore];
      return [...shown, GetPlanSortNumber(stNumber), plan.stEvalStatus];
    });
    SortTable(list, [{ col: 9 }]);
    return list;
  }
  GetProjectJsonArr() {
    return this.gProject;
  }
  GetRoutineJsonArr() {
    return this.gRoutine;
  }
}

const discussion = computed((tree) => new CDiscuss(tree.ObtainSubkeyIfExist("Diz")));

const project = record({
  nId: numericId,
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
  nPercentage: completion,
  nQuality: dword("Quality"),
  nQuantity: double("Quantity"),
  stPerformance: text("Performance"),
  iDiz: discussion,
});

/** A task that is done once. */
export class CProject extends withRights(project, planRights) {}

const details = rows(
  "DRec",
  [key(), double("Delta"), text("Desc"), day("Occurrence Day"), time("_Post Time")],
  "index",
);

const routine = record({
  nId: numericId,
  _nType: dword("_Type"),
  _stCreateTime: time("_CreateTime"),
  _nState: dword("_State"),
  _stAvaPrdEndList: text("_AvaPrdEndLst"),
  _stCurrPrdEnd: day("_CurrPrdEnd"),
  _nTotalReviewers: dword("_TotalReviewers"),
  _nWeightedScore: double("_WeightedScore"),
  _bIsReviewer: bool("_IsReviewer"),
  _bOverwriteMode: bool("_OverwriteMode"),
  iScores: scores,
  iCumuValues: cumulatedValues,
  ...routineColumns,
  bExistDRec: computed((tree) => tree.IsSubkeyExist("DRec")),
  iDRec: computed((tree) => ({
    _nState: tree.ReadDWord("DRec", "_State"),
    gDetailMsg: details.read(tree, "").map((row) => [...row, true, false]),
  })),
  iDiz: discussion,
});

/** A recurring task. It is evaluated at the end of each period. */
export class CRoutine extends withRights(routine, planRights) {
  declare gnAvaPrdEndList: string[];
  declare gEvaList: RoutineEvaluationRow[];

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.gnAvaPrdEndList = this._stAvaPrdEndList === "" ? [] : this._stAvaPrdEndList.split(",");
    this.gEvaList = evaluationRows(this);
  }
}
