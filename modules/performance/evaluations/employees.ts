import { type Conditions, conditions, limitTo, models, type Paging } from "#client";
import {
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
import { mapArgument, valueAsSecondArgument } from "../operations.ts";
import { periodName, phaseStateChoices, phaseStateTitle } from "../texts.ts";
import { CEmployeCheck } from "./employee-process.ts";
import { type Cell, ReportEvaluationMgr } from "./evaluations.ts";
import { CPartEmployeCheck, evaluationFilters } from "./records.ts";

const processKey = { stEmpCheckID: qword("ID") };
const stComments = text("Comments");
const report = { ...processKey, stReport: text("Report") };
const decision = { ...processKey, nResult: dword("Result"), stComments };
const managerEvaluation = {
  ...processKey,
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
const confirmation = {
  ...processKey,
  iConfirmInfo: nested("Confirm", {
    bHaveOneonone: bool("Have One-on-one"),
    stEmployeeFeedback: text("Employee Feedback"),
  }),
};

// columns of the employee's personal development plan
const textIfNotEmpty = (name: string) => sentIfNotEmpty(text(`DevPlan\\${name}`));
const segmentsIfNotEmpty = (name: string): Column<string[] | null> =>
  mapColumn(
    textIfNotEmpty(name),
    (stored = "") => pathSegments(stored),
    (segments) => joinSegments(segments ?? []),
  );

/** Query for one evaluation of an employee. Field 5 of the query is the employee. */
const processOfEmployee = {
  nOffset: withDefault(dword("ProcessQuery\\Offset"), 0),
  nLimit: withDefault(dword("ProcessQuery\\Limit"), 1),
  nAssociation: withDefault(dword("ProcessQuery\\Expr\\0000\\Asso"), 0),
  nConjunction: withDefault(dword("ProcessQuery\\Expr\\0000\\Conj"), 0),
  nPredicate: withDefault(dword("ProcessQuery\\Expr\\0000\\Pred"), 0),
  nField: withDefault(dword("ProcessQuery\\Expr\\0000\\Field"), 5),
  nOperator: withDefault(dword("ProcessQuery\\Expr\\0000\\Oper"), 0),
  nGoalManager: mapColumn(text("ProcessQuery\\Expr\\0000\\Rhs"), Number, String),
};

interface Distribution {
  gQueryCondition: Conditions;
  iPagingObj?: Paging;
  /** Percentage of employees for each grade. */
  iGrade: Record<`nGrade${1 | 2 | 3 | 4 | 5}Percentage`, number>;
}

/** Evaluations of employees' work in a period, and the company's options for them. */
export class CEmpCheckMgr extends ReportEvaluationMgr<CPartEmployeCheck, CEmployeCheck> {
  path = "HR/PE/SVO/Emp";
  row = CPartEmployeCheck;
  record = CEmployeCheck;
  private options = new CConfig();

  TransEmpCheckInfo = (row?: CPartEmployeCheck): Cell[] => {
    if (!row) return [];
    const { stSeq, stId, nEmployee, stDepartment, n1rdManager, n2rdManager, nState, nPeriod, nLastHandOpState } = row;
    const users = models().GetUserMgr();
    return [
      ...[stSeq, stId, nEmployee, stDepartment, n1rdManager, n2rdManager, nState, nPeriod, row.stTimestamp],
      ...[nLastHandOpState, row.stSubmitTime, row.nFinalScore, row.nFinalGrade],
      ...[users.GetUserNameById(nEmployee), users.GetGroupNameById(stDepartment)],
      ...[n1rdManager, n2rdManager].map((id) => users.GetUserNameById(id)),
      ...[phaseStateTitle(nState), periodName(nPeriod), phaseStateTitle(nLastHandOpState)],
    ];
  };
  protected readonly cellsOf = this.TransEmpCheckInfo;
  GetState = phaseStateChoices;
  GetStateDisValueByValue = phaseStateTitle;

  RetriveList = this.clearResultsFirst(
    this.request("POST RetriveList", evaluationFilters, (response, asked) =>
      this.setResults(this.rowsOf(response), asked),
    ),
  );
  /** Finds an employee's evaluation. The callback's first argument is the evaluation's id, or "" if there is none. */
  GetProcessByGoalManagerId = this.request("POST Query", processOfEmployee, (response) => lastId(response), "");

  // ---- one evaluation ----

  GetEmpCheckById = this.GetById;
  GetCurEmpCheck = (bNew?: boolean) => this.getCurrent(bNew);
  private readonly loadOfPeriod = this.request(
    "POST Get",
    { stId: qword("ID"), nUser: dword("UIDPRD\\UID"), nPeriod: dword("UIDPRD\\PRD") },
    (response) => new CEmployeCheck(response.ReadQWord("", "ID"), response),
  );
  /**
   * Loads a user's evaluation of a period, but not the rights on it. Calls the callback with (bOk, record, stErrId,
   * stErrMsg).
   */
  GetPrePeriodEmpCheckById = valueAsSecondArgument<[user: number, period: number], CEmployeCheck>(
    2,
    (nUser, nPeriod, ...rest) => this.loadOfPeriod({ stId: "0", nUser, nPeriod }, ...rest),
  );
  CreateEmpCheck = this.createWith((takeId) => this.request("POST Create", { nEmpUid: dword("EmpUID") }, takeId));

  // ---- from phase to phase ----

  SubmitPlan = this.request("PUT SubmitPlan", processKey);
  ApprovePlan = this.request("PUT ApprovePlan", decision);
  ReexamPlan = this.request("PUT ReexamPlan", decision);
  SaveMidtermSelfAsse = this.request("PUT SaveMidtermSelfAsse", report);
  SubmitMidtermSelfAsse = this.request("PUT SubmitMidtermSelfAsse", report);
  SaveMidtermMgrEval = this.request("PUT SaveMidtermMgrEval", report);
  SubmitMidtermMgrEval = this.request("PUT SubmitMidtermMgrEval", report);
  SaveFinalSelfAsse = this.request("PUT SaveFinalSelfAsse", report);
  SubmitFinalSelfAsse = this.request("PUT SubmitFinalSelfAsse", report);
  SaveFinalMgrEval = this.request("PUT SaveFinalMgrEval", managerEvaluation);
  SubmitFinalMgrEval = this.request("PUT SubmitFinalMgrEval", managerEvaluation);
  ApproveFinal = this.request("PUT ApproveFinal", { ...decision, nAdjGrade: dword("AdjGrade") });
  SaveFinalConfirm = this.request("PUT SaveFinalConfirm", confirmation);
  SubmitFinalConfirm = this.request("PUT SubmitFinalConfirm", confirmation);
  DoHrConfirmation = this.request("PUT DoHrConfirmation", processKey);
  BackToState = this.request("PUT BackToState", { ...processKey, nState: dword("State"), stComments });
  CloseProcess = this.request("PUT CloseProcess", { ...processKey, stComments });

  SetGoalUplink = this.request("PUT SetGoalUplink", {
    stWorkflowId: qword("ID"),
    nGoalID: dword("GoalID"),
    stUpLinkWorkflowId: qword("Uplink\\ProcID"),
    nUpLinkGoalId: dword("Uplink\\GoalID"),
  });
  UpdatePersonalDevPlan = this.request("POST UpdatePersonalDevPlan", {
    stId: qword("ID"),
    gstCompetencytobeimproved: segmentsIfNotEmpty("Competency to be improved"),
    stAnnualImprovementPlan: textIfNotEmpty("Annual Improvement Plan"),
    gstRequiredtraining: segmentsIfNotEmpty("Required training"),
    stAssessment: textIfNotEmpty("Assessment"),
    stRemarks: textIfNotEmpty("Remarks"),
  });

  // ---- grades ----

  GradeAutoDistribution = mapArgument(
    (distribution: Distribution) => {
      limitTo(distribution.iPagingObj ?? {}, distribution.gQueryCondition);
      return distribution;
    },
    this.request("POST GradeAutoDistribution", {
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
  /** Counts the evaluations by grade. The callback's first argument is the response. */
  SalaryGradeStatistics = this.request(
    "POST SalaryGradeStatistics",
    subtree(""),
    (response: CConfig) => response,
    new CConfig(),
  );

  // ---- options ----

  GetAdvOpt = this.request("GET GetAdvOpt", undefined, (response) => this.SetAdvOptInfo(response));
  SetAdvOpt = this.request("PUT SetAdvOpt", () => this.options);
  SetAdvOptInfo(options: CConfig): void {
    this.options = options;
  }
  GetAdvOptInfo = () => this.options;

  PeEmpCanQuery = () => this.HasPermission("#hr.pe.emp.query.", BITS_READ);
  EmpCheckCanManage = () => this.HasPermission("#hr.pe.emp.", BIT_MANAGE);
}

function lastId(response: CConfig): string {
  const last = response.GetAllSubkeys(false).at(-1);
  return last === undefined ? "" : response.ReadQWord(last, "ID");
}
