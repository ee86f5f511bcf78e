import { type Conditions, conditions, limitTo, models, type Paging } from "#client";
import {
  mapColumn,
  BIT_MANAGE,
  BITS_READ,
  bool,
  CConfig,
  type Column,
  double,
  dword,
  sentIfNotEmpty,
  joinSegments,
  nested,
  withDefault,
  qword,
  pathSegments,
  subtree,
  text,
} from "#records";
import { ordered, valueSecond } from "../operations.ts";
import { periodName, phaseStateRows, phaseStateTitle } from "../texts.ts";
import { CEmployeCheck } from "./employee-process.ts";
import { type Cell, ReportedEvaluations } from "./evaluations.ts";
import { CPartEmployeCheck, processFilters } from "./records.ts";

const process = { stEmpCheckID: qword("ID") };
const stComments = text("Comments");
const report = { ...process, stReport: text("Report") };
const decision = { ...process, nResult: dword("Result"), stComments };
const managerEvaluation = {
  ...process,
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
  ...process,
  iConfirmInfo: nested("Confirm", {
    bHaveOneonone: bool("Have One-on-one"),
    stEmployeeFeedback: text("Employee Feedback"),
  }),
};

// of a development plan only what says something is sent
const line = (name: string) => sentIfNotEmpty(text(`DevPlan\\${name}`));
const list = (name: string): Column<string[] | null> =>
  mapColumn(
    line(name),
    (stored = "") => pathSegments(stored),
    (steps) => joinSegments(steps ?? []),
  );

/** Whose process somebody asks for: the first one that a query by the employee finds. */
const ofEmployee = {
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
  /** How many percent get each grade. */
  iGrade: Record<`nGrade${1 | 2 | 3 | 4 | 5}Percentage`, number>;
}

/** The yearly evaluation of employees; and the options for all of them. */
export class CEmpCheckMgr extends ReportedEvaluations<CPartEmployeCheck, CEmployeCheck> {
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
  protected readonly shown = this.TransEmpCheckInfo;
  GetState = phaseStateRows;
  GetStateDisValueByValue = phaseStateTitle;

  RetriveList = this.finding(
    this.request("POST RetriveList", processFilters, (answer, asked) => this.give(this.rowsOf(answer), asked)),
  );
  /** The callback gets the process's id first: "" when there is none. */
  GetProcessByGoalManagerId = this.request("POST Query", ofEmployee, (answer) => lastId(answer), "");

  // ---- one process ----

  GetEmpCheckById = this.GetById;
  GetCurEmpCheck = (bNew?: boolean) => this.current(bNew);
  private readonly loadOfPeriod = this.request(
    "POST Get",
    { stId: qword("ID"), nUser: dword("UIDPRD\\UID"), nPeriod: dword("UIDPRD\\PRD") },
    (answer) => new CEmployeCheck(answer.ReadQWord("", "ID"), answer),
  );
  /** Without the rights on it. The callback gets bOk, the record, stErrId, stErrMsg. */
  GetPrePeriodEmpCheckById = valueSecond<[user: number, period: number], CEmployeCheck>(2, (nUser, nPeriod, ...rest) =>
    this.loadOfPeriod({ stId: "0", nUser, nPeriod }, ...rest),
  );
  CreateEmpCheck = this.creating((takeId) => this.request("POST Create", { nEmpUid: dword("EmpUID") }, takeId));

  // ---- from phase to phase ----

  SubmitPlan = this.request("PUT SubmitPlan", process);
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
  DoHrConfirmation = this.request("PUT DoHrConfirmation", process);
  BackToState = this.request("PUT BackToState", { ...process, nState: dword("State"), stComments });
  CloseProcess = this.request("PUT CloseProcess", { ...process, stComments });

  SetGoalUplink = this.request("PUT SetGoalUplink", {
    stWorkflowId: qword("ID"),
    nGoalID: dword("GoalID"),
    stUpLinkWorkflowId: qword("Uplink\\ProcID"),
    nUpLinkGoalId: dword("Uplink\\GoalID"),
  });
  UpdatePersonalDevPlan = this.request("POST UpdatePersonalDevPlan", {
    stId: qword("ID"),
    gstCompetencytobeimproved: list("Competency to be improved"),
    stAnnualImprovementPlan: line("Annual Improvement Plan"),
    gstRequiredtraining: list("Required training"),
    stAssessment: line("Assessment"),
    stRemarks: line("Remarks"),
  });

  // ---- grades ----

  GradeAutoDistribution = ordered(
    (asked: Distribution) => {
      limitTo(asked.iPagingObj ?? {}, asked.gQueryCondition);
      return asked;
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
  /** The callback gets the answer first. */
  SalaryGradeStatistics = this.request(
    "POST SalaryGradeStatistics",
    subtree(""),
    (answer: CConfig) => answer,
    new CConfig(),
  );

  // ---- options ----

  GetAdvOpt = this.request("GET GetAdvOpt", undefined, (answer) => this.SetAdvOptInfo(answer));
  SetAdvOpt = this.request("PUT SetAdvOpt", () => this.options);
  SetAdvOptInfo(options: CConfig): void {
    this.options = options;
  }
  GetAdvOptInfo = () => this.options;

  PeEmpCanQuery = () => this.HasPermission("#hr.pe.emp.query.", BITS_READ);
  EmpCheckCanManage = () => this.HasPermission("#hr.pe.emp.", BIT_MANAGE);
}

function lastId(answer: CConfig): string {
  const last = answer.GetAllSubkeys(false).at(-1);
  return last === undefined ? "" : answer.ReadQWord(last, "ID");
}
