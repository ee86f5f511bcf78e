/*
 * Sends the requests that carry an employee's evaluation from its plan through the midterm and
 * final assessments to confirmation, and holds the company's options for evaluations. The column
 * sets at the top map a caller's argument names to the stored names, and `defineRequest` combines
 * them with a request name. Rows of a list response pass through `makeEvaluationCells` and end up
 * as grid cells in the caller's query object. The id of a new evaluation is written into the
 * current record instead. Options have to be loaded with `GetAdvOpt` or set with `SetAdvOptInfo`
 * before `SetAdvOpt` sends them back.
 */
import { addPagingTo, type Conditions, conditions, models, type Paging } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  bool,
  CConfig,
  type Column,
  double,
  dword,
  joinSegments,
  mapColumn,
  nested,
  pathSegments,
  qword,
  sentIfNotEmpty,
  subtree,
  text,
  withDefault,
} from "#records";
import { mapArgument, withValueAsSecondCallbackArgument } from "../operations.ts";
import { listPhaseChoices, periodNameOf, phaseTitleOf } from "../texts.ts";
import { CEmployeCheck } from "./employee-evaluation.ts";
import { type GridCell, ReportEvaluationMgr } from "./evaluations.ts";
import { CPartEmployeCheck, evaluationFilters } from "./records.ts";

/**
 * Callers pass the id as `stEmpCheckID`, while the request stores it as "ID". It is a string in
 * the code, because a 64-bit id can be larger than 2^53 - 1, the last integer up to which a number
 * is exact.
 */
const evaluationIdColumns = { stEmpCheckID: qword("ID") };
const commentsColumn = text("Comments");
const reportColumns = { ...evaluationIdColumns, stReport: text("Report") };
/**
 * Shared by both plan approvals and by `ApproveFinal`, so a column added here is sent by all
 * three.
 */
const decisionColumns = { ...evaluationIdColumns, nResult: dword("Result"), stComments: commentsColumn };
/**
 * The caller passes the ratings in an object of their own, `iEvalInfo`, whose paths are relative
 * to "Eval": `nSkill` ends up at "Eval\Evaluation\Skill", but `nScoreAdjustment` directly at
 * "Eval\Score Adjustment". The adjustment is a double and can have a fraction, whereas the four
 * ratings and `nDisciplined` are whole numbers.
 */
const managerEvaluationColumns = {
  ...evaluationIdColumns,
  iEvalInfo: nested("Eval", {
    stManagerEvaluation: text("Manager Evaluation"),
    nScoreAdjustment: double("Score Adjustment"),
    nPerformance: dword("Evaluation\\Performance"),
    nAttitude: dword("Evaluation\\Attitude"),
    nKnowledge: dword("Evaluation\\Knowledge"),
    nSkill: dword("Evaluation\\Skill"),
    nDisciplined: dword("Evaluation\\Disciplined"),
  }),
};
const confirmationColumns = {
  ...evaluationIdColumns,
  iConfirmInfo: nested("Confirm", {
    bHaveOneonone: bool("Have One-on-one"),
    stEmployeeFeedback: text("Employee Feedback"),
  }),
};

// columns of the employee's personal development plan
const makeDevelopmentPlanTextColumn = (name: string) => sentIfNotEmpty(text(`DevPlan\\${name}`));
/**
 * Keeps a list in a single text value by joining its items as path segments. Reading splits the
 * text again and treats a missing value as "", and writing treats null as an empty list, so
 * neither direction fails without data.
 */
const makeDevelopmentPlanListColumn = (name: string): Column<string[] | null> =>
  mapColumn(
    makeDevelopmentPlanTextColumn(name),
    (stored = "") => pathSegments(stored),
    (segments) => joinSegments(segments ?? []),
  );

/** Query for one evaluation of an employee. Field 5 of the query is the employee. */
const employeeQueryColumns = {
  nOffset: withDefault(dword("ProcessQuery\\Offset"), 0),
  nLimit: withDefault(dword("ProcessQuery\\Limit"), 1),
  nAssociation: withDefault(dword("ProcessQuery\\Expr\\0000\\Asso"), 0),
  nConjunction: withDefault(dword("ProcessQuery\\Expr\\0000\\Conj"), 0),
  nPredicate: withDefault(dword("ProcessQuery\\Expr\\0000\\Pred"), 0),
  nField: withDefault(dword("ProcessQuery\\Expr\\0000\\Field"), 5),
  nOperator: withDefault(dword("ProcessQuery\\Expr\\0000\\Oper"), 0),
  nGoalManager: mapColumn(text("ProcessQuery\\Expr\\0000\\Rhs"), Number, String), // id of the employee
};

interface GradeDistribution {
  /**
   * Paging is merged into this object before sending, so the caller's conditions change.
   */
  gQueryCondition: Conditions;
  /**
   * Not a column of the request. It takes effect only through `gQueryCondition`, and leaving it
   * out counts as an empty paging object.
   */
  iPagingObj?: Paging;
  /** Percentage of employees for each grade. */
  iGrade: Record<`nGrade${1 | 2 | 3 | 4 | 5}Percentage`, number>;
}

/** Evaluations of employees' work in a period, and the company's options for them. */
export class CEmpCheckMgr extends ReportEvaluationMgr<CPartEmployeCheck, CEmployeCheck> {
  apiPath = "HR/PE/SVO/Emp";
  rowClass = CPartEmployeCheck;
  recordClass = CEmployeCheck;
  /**
   * Starts as an empty tree, so `GetAdvOptInfo` returns a usable object even before the options
   * are loaded.
   */
  private evaluationOptions = new CConfig();

  /**
   * Grids find cells by position, so new cells belong at the end. Cells 0 to 12 are the raw values
   * and cells 13 to 19 the texts for them: employee, department, both managers, phase, period and
   * last handled phase. For example, `nState` is cell 6 and its title cell 17.
   */
  override makeEvaluationCells = (row?: CPartEmployeCheck): GridCell[] => {
    if (!row) return [];
    const { stSeq, stId, nEmployee, stDepartment, n1rdManager, n2rdManager, nState, nPeriod, nLastHandOpState } = row;
    const userMgr = models().GetUserMgr();
    return [
      ...[stSeq, stId, nEmployee, stDepartment, n1rdManager, n2rdManager, nState, nPeriod, row.stTimestamp],
      ...[nLastHandOpState, row.stSubmitTime, row.nFinalScore, row.nFinalGrade],
      ...[userMgr.GetUserNameById(nEmployee), userMgr.GetGroupNameById(stDepartment)],
      ...[n1rdManager, n2rdManager].map((id) => userMgr.GetUserNameById(id)),
      ...[phaseTitleOf(nState), periodNameOf(nPeriod), phaseTitleOf(nLastHandOpState)],
    ];
  };
  /** Returns all phases of an evaluation as choices. */
  GetState = listPhaseChoices;
  /** Returns the title of a phase. */
  GetStateDisValueByValue = phaseTitleOf;

  /**
   * The response handler gets the query as `asked` and stores the cells there, so a caller reads
   * the list from its own query object and not from a callback argument.
   */
  RetriveList = this.withResultsClearedFirst(
    this.defineRequest("POST RetriveList", evaluationFilters, (response, asked) =>
      this.writeResults(this.rowsOf(response), asked),
    ),
  );
  /** Finds an employee's evaluation. The callback's first argument is its id, or "" if there is none. */
  GetProcessByGoalManagerId = this.defineRequest(
    "POST Query",
    employeeQueryColumns,
    (response) => readLastEvaluationId(response),
    "",
  );

  // ---- one evaluation ----

  private readonly loadEvaluationOfPeriod = this.defineRequest(
    "POST Get",
    { stId: qword("ID"), nUser: dword("UIDPRD\\UID"), nPeriod: dword("UIDPRD\\PRD") },
    (response) => new CEmployeCheck(response.ReadQWord("", "ID"), response),
  );
  /**
   * Loads a user's evaluation of a period, but not the rights on it. Calls the callback with (bOk, record, stErrId,
   * stErrMsg).
   */
  GetPrePeriodEmpCheckById = withValueAsSecondCallbackArgument<[user: number, period: number], CEmployeCheck>(
    this,
    2,
    (nUser, nPeriod, ...rest) => this.loadEvaluationOfPeriod({ stId: "0", nUser, nPeriod }, ...rest),
  );
  /**
   * `takeId` reads the new id from the response and also stores it in the current record, so it
   * has to stay the response handler of this request.
   */
  CreateEmpCheck = this.makeEvaluationCreator((takeId) =>
    this.defineRequest("POST Create", { nEmpUid: dword("EmpUID") }, takeId),
  );

  // ---- from phase to phase ----

  SubmitPlan = this.defineRequest("PUT SubmitPlan", evaluationIdColumns);
  ApprovePlan = this.defineRequest("PUT ApprovePlan", decisionColumns);
  /** Approves or rejects the plan as the second manager. */
  ReexamPlan = this.defineRequest("PUT ReexamPlan", decisionColumns);
  /**
   * Each pair of Save and Submit requests from here to `SubmitFinalConfirm` takes the same
   * arguments. Only the request name tells the server whether the phase is finished, so both must
   * keep using the same column set.
   */
  SaveMidtermSelfAsse = this.defineRequest("PUT SaveMidtermSelfAsse", reportColumns);
  SubmitMidtermSelfAsse = this.defineRequest("PUT SubmitMidtermSelfAsse", reportColumns);
  SaveMidtermMgrEval = this.defineRequest("PUT SaveMidtermMgrEval", reportColumns);
  SubmitMidtermMgrEval = this.defineRequest("PUT SubmitMidtermMgrEval", reportColumns);
  SaveFinalSelfAsse = this.defineRequest("PUT SaveFinalSelfAsse", reportColumns);
  SubmitFinalSelfAsse = this.defineRequest("PUT SubmitFinalSelfAsse", reportColumns);
  SaveFinalMgrEval = this.defineRequest("PUT SaveFinalMgrEval", managerEvaluationColumns);
  SubmitFinalMgrEval = this.defineRequest("PUT SubmitFinalMgrEval", managerEvaluationColumns);
  /**
   * The only approval that also carries a grade, next to the result and comments.
   */
  ApproveFinal = this.defineRequest("PUT ApproveFinal", { ...decisionColumns, nAdjGrade: dword("AdjGrade") });
  SaveFinalConfirm = this.defineRequest("PUT SaveFinalConfirm", confirmationColumns);
  SubmitFinalConfirm = this.defineRequest("PUT SubmitFinalConfirm", confirmationColumns);
  DoHrConfirmation = this.defineRequest("PUT DoHrConfirmation", evaluationIdColumns);
  /**
   * Takes the phase as a number, as in `nState` of a row, whereas `CloseProcess` takes only the id
   * and comments.
   */
  BackToState = this.defineRequest("PUT BackToState", {
    ...evaluationIdColumns,
    nState: dword("State"),
    stComments: commentsColumn,
  });
  CloseProcess = this.defineRequest("PUT CloseProcess", { ...evaluationIdColumns, stComments: commentsColumn });

  /** Links a goal to a goal of another evaluation. */
  SetGoalUplink = this.defineRequest("PUT SetGoalUplink", {
    stWorkflowId: qword("ID"),
    nGoalID: dword("GoalID"),
    stUpLinkWorkflowId: qword("Uplink\\ProcID"),
    nUpLinkGoalId: dword("Uplink\\GoalID"),
  });
  /**
   * The id is called `stId` here, not `stEmpCheckID` as in the phase requests. The two list
   * arguments are arrays for the caller but travel as one joined text each.
   */
  UpdatePersonalDevPlan = this.defineRequest("POST UpdatePersonalDevPlan", {
    stId: qword("ID"),
    gstCompetencytobeimproved: makeDevelopmentPlanListColumn("Competency to be improved"),
    stAnnualImprovementPlan: makeDevelopmentPlanTextColumn("Annual Improvement Plan"),
    gstRequiredtraining: makeDevelopmentPlanListColumn("Required training"),
    stAssessment: makeDevelopmentPlanTextColumn("Assessment"),
    stRemarks: makeDevelopmentPlanTextColumn("Remarks"),
  });

  // ---- grades ----

  /** Gives final grades to the found evaluations. `iGrade` says how many percent get each grade. */
  GradeAutoDistribution = mapArgument(
    (distribution: GradeDistribution) => {
      // Has to run before the request is built, because only `gQueryCondition` and `iGrade` are
      // sent. The return value isn't needed, since the paging is written into the conditions
      // themselves.
      addPagingTo(distribution.iPagingObj ?? {}, distribution.gQueryCondition);
      return distribution;
    },
    this.defineRequest("POST GradeAutoDistribution", {
      gQueryCondition: conditions(""),
      iGrade: nested("DistAlgorithm", {
        nGrade5Percentage: dword("Grade 5 Percentage"),
        nGrade4Percentage: dword("Grade 4 Percentage"),
        nGrade3Percentage: dword("Grade 3 Percentage"),
        nGrade2Percentage: dword("Grade 2 Percentage"),
        nGrade1Percentage: dword("Grade 1 Percentage"),
      }),
    }),
  );
  /** Counts evaluations by grade. The callback's first argument is the response. */
  SalaryGradeStatistics = this.defineRequest(
    "POST SalaryGradeStatistics",
    subtree(""),
    (response: CConfig) => response,
    new CConfig(),
  );

  // ---- options ----

  GetAdvOpt = this.defineRequest("GET GetAdvOpt", undefined, (response) => this.SetAdvOptInfo(response));
  /**
   * The options are passed as a function because `SetAdvOptInfo` replaces the object. Passing the
   * field's value would tie the request to the empty tree that existed when the manager was built.
   */
  SetAdvOpt = this.defineRequest("PUT SetAdvOpt", () => this.evaluationOptions);
  /**
   * Keeps the given object itself, not a copy, so later changes by the caller are also sent by
   * `SetAdvOpt`.
   */
  SetAdvOptInfo(options: CConfig): void {
    this.evaluationOptions = options;
  }
  /**
   * Returns the held object, which can be edited in place and then sent with `SetAdvOpt`.
   */
  GetAdvOptInfo = () => this.evaluationOptions;

  PeEmpCanQuery = () => this.HasPermission("#hr.pe.emp.query.", BITS_READ);
  EmpCheckCanManage = () => this.HasPermission("#hr.pe.emp.", BIT_MANAGE);
  GetEmpCheckById = this.GetById;
}

// The values are member names, so renaming a member means changing it here too.
// `makeEvaluationCells` is an instance field in this class and doesn't exist on the prototype when
// this call runs.
addAliases(CEmpCheckMgr, {
  TransEmpCheckInfo: "makeEvaluationCells",
  GetCurEmpCheck: "getCurrent",
});

/**
 * Evaluations in the response are subkeys, each with its own "ID". The query's default limit is 1,
 * but with a higher limit the last subkey wins. A response without subkeys gives "", the same
 * value the request has as its default.
 */
function readLastEvaluationId(response: CConfig): string {
  const lastEvaluationKey = response.listSubkeyNames(false).at(-1);
  return lastEvaluationKey === undefined ? "" : response.ReadQWord(lastEvaluationKey, "ID");
}
