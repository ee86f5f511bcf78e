/** The request that each operation sends. */
import { beforeEach, describe, expect, it } from "vitest";
import shellPack from "../../lpk/en/main/shell.json";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { setModels } from "../../src/app/models.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { setTransport } from "../../src/net/transport.ts";
import evaluations from "./lpk/en/evaluations.json";
import { CHRPEModelMgr } from "./model-mgr.ts";

/**
 * Assigned before each test. The case tables are built earlier, while tests are collected, so they
 * may reach it only inside functions that run later.
 */
let managers: CHRPEModelMgr;
/** The last request: method and path, then the lines of the body. */
let sent: string[] = [];

beforeEach(() => {
  // Where both packs have the same key, the text from `evaluations` wins, because it is spread
  // last.
  setLanguagePack(new CLangPack({ ...shellPack, ...evaluations }));
  // Stands in for the network: it records the call and answers 200 with an empty text. A further
  // call overwrites `sent`, so an operation that sends several requests is judged by its last one.
  setTransport(async ({ method, url, body }) => {
    // The base address is needed because `new URL` rejects a relative one.
    // "/KVB/DAPI/HR/PE/Period/GetRev" becomes "Period/GetRev"; a path without the prefix stays
    // whole.
    const path = decodeURIComponent(new URL(url, "http://localhost").pathname).replace("/KVB/DAPI/HR/PE/", "");
    // A missing body counts as no lines, and blank lines are dropped, so the expected lists need
    // not contain them.
    const lines = String(body ?? "")
      .split("\r\n")
      .filter(Boolean);
    sent = [`${method} ${path}`, ...lines];
    return { status: 200, header: () => null, text: "" };
  });
  managers = new CHRPEModelMgr();
  managers.reuseStartupResponse();
  // Registers the same instance that the cases call, so code that finds the manager through the
  // models works on the same state.
  setModels(Object.assign(new CModelMgr(), { mdlHrPeMgr: managers }));
});

/**
 * Sent for a project date that is empty or left out: SchdEnd gets it both in CreateProject, which
 * has no `stSchdEnd`, and in ChangeProject, which passes "".
 */
const never = "QWORD=-62135596800000000";
/**
 * 2024-03-01 in microseconds: 1709251200 seconds times 1,000,000. Cases pass either the day as
 * text or this number as a string, and both must end up as this value.
 */
const march = "QWORD=1709251200000000";
/**
 * This is 2^53 + 1, the first whole number that a JavaScript number can't hold. Converting it on
 * the way would send ...992, so the id has to stay a string throughout.
 */
const processKey = { stWorkFlowId: "9007199254740993" };
const goalKeys = { ...processKey, nGoalID: 2 };
const planKeys = { ...processKey, nSchdID: 3 };
/**
 * The lines that the keys above turn into, in the order they are sent. In this module `process` is
 * such a line and hides the Node global of that name.
 */
const [process, goal, plan] = ["ID:QWORD=9007199254740993", "GoalID:DWORD=2", "SchdID:DWORD=3"];
/**
 * Rows are sent numbered from 00 with their parts joined by commas. The comma inside "D," adds
 * none: the first row becomes "D,,3", not "D,,,3".
 */
const reviewers: [string, string | number, number][] = [
  ["D,", "", 3],
  ["D", 12, 5],
];
const ration = {
  ...{ nZeroScoreQuantity: 0, nThresholdQuantity: 1.5, nThresholdScore: 60, nScheduledQuantity: 2 },
  ...{ nScheduledScore: 100, nChallengeQuantity: 3, nChallengeScore: 120, stUnit: "kg" },
};
/**
 * Quantities go out as FLOAT and scores as DWORD, so 1.5 is kept as a quantity. The zero quantity
 * is sent too, not treated as missing.
 */
const rationLines = [
  "Zero score quantity:FLOAT=0",
  "Threshold quantity:FLOAT=1.5",
  "Threshold score:DWORD=60",
  "Scheduled quantity:FLOAT=2",
  "Scheduled score:DWORD=100",
  "Challenge quantity:FLOAT=3",
  "Challenge score:DWORD=120",
  "Unit:STRING=kg",
];

/**
 * The operation to run, then what `sent` must hold afterwards: method and path first, body lines
 * after it.
 */
type Case = [run: () => unknown, call: string, ...body: string[]];
/**
 * Vitest spreads the inner array over the arguments, so pairing the call with its case gives "%s"
 * a readable title and still hands over the whole case. Two cases may share a title, as with
 * CloseProject.
 */
const each = (cases: Case[]) =>
  it.each(cases.map((one) => [one[1], one] as const))("send %s", async (_, [run, ...expected]) => {
    await run();
    // Compares the whole list, so an extra, missing or reordered line fails as well as a wrong
    // value.
    expect(sent).toEqual(expected);
  });

describe("settings at a past time", () => {
  const periods = () => managers.getPeriodMgr();
  const time = { nId: 2, stToPoint: "1709251200000000" };
  // An empty `stToPoint` leaves the line out, unlike an empty project date, which is sent as
  // `never`. The list operation gets the same argument but sends no ID, because it ignores `nId`.
  each([
    [() => periods().loadRevision(time), "POST Period/GetRev", "ID:DWORD=2", `To Point:${march}`],
    [() => periods().loadRevision({ nId: 2, stToPoint: "" }), "POST Period/GetRev", "ID:DWORD=2"],
    [() => periods().loadListAtTime(time), "POST Period/RetriveListRev", `To Point:${march}`],
  ]);
});

describe("goals and plans", () => {
  const goals = () => managers.GetEmpGoalMgr();
  // Leaves out weight, planned end, description, resources and risks on purpose: creating a
  // project must still send those lines, with 0, `never` or an empty text.
  const iProject = { stNumber: "P1", nPM: 5, nFocusedOn: 2, stBegin: "2024-03-01", stName: "a", iRation: ration };
  // Creating sends defaults for missing values, whereas ChangeProject sends just the properties it
  // was given, so untouched ones are not reset. CloseProject turns 57 percent into 0.57; with
  // `bRation` it sends the quantity and drops the percentage even though one was passed. In
  // SaveRoutine a schedule value of 0 gets no line, but a quality of 0 in RateProject does.
  // Methods differ between similar operations: closing a project is a PUT, closing a routine a
  // POST.
  each([
    [
      () => goals().SaveGoal({ ...goalKeys, iBasicInfo: { stName: "a", nPercentage: 40 } }),
      "POST SVO/Emp/SaveGoal",
      ...[process, goal, "[Goal]", "Number:STRING=", "Name:STRING=a", "Manager:DWORD=0", "Percentage:DWORD=40"],
      "Desc:STRING=",
    ],
    [() => goals().RemoveGoal(goalKeys), "DELETE SVO/Emp/RemoveGoal", process, goal],
    [() => goals().CloseGoal(goalKeys), "PUT SVO/Emp/CloseGoal", process, goal],
    [() => goals().ReOpenGoal(goalKeys), "PUT SVO/Emp/ReOpenGoal", process, goal],
    [
      () => goals().ChangeGoalManager({ ...goalKeys, nNewMgrUid: 7 }),
      ...(["PUT SVO/Emp/ChangeGoalManager", process, goal, "NewMgrUid:DWORD=7"] as const),
    ],
    [
      () => goals().CreateProject({ ...goalKeys, iProject, gCoworkers: reviewers }),
      "POST SVO/Emp/CreateProject",
      ...[process, goal, "[Project]", "Number:STRING=P1", "PM:DWORD=5", "Weight:DWORD=0", "Focused on:DWORD=2"],
      ...[`Begin:${march}`, `SchdEnd:${never}`, "Name:STRING=a", "Desc:STRING=", "Resources:STRING=", "Risks:STRING="],
      ...["[Project\\Co-workers]", "00:STRING=D,,3", "01:STRING=D,12,5", "[Project\\Ration]", ...rationLines],
    ],
    [
      () => goals().ChangeProject({ ...planKeys, iProject: { stBegin: "2024-03-01", stSchdEnd: "" } }),
      ...(["PUT SVO/Emp/ChangeProject", process, plan, "[Project]", `Begin:${march}`, `SchdEnd:${never}`] as const),
    ],
    [
      () =>
        goals().CloseProject({
          ...planKeys,
          iProject: { stActualEnd: "2024-03-01", nPercentage: 57, nQuality: 4, stPerformance: "p" },
        }),
      "PUT SVO/Emp/CloseProject",
      ...[process, plan, "[Project]", `ActualEnd:${march}`, "Percentage:FLOAT=0.57", "Quality:DWORD=4"],
      "Performance:STRING=p",
    ],
    [
      () =>
        goals().CloseProject({
          ...planKeys,
          iProject: { stActualEnd: "", bRation: true, nQuantity: 2.5, nPercentage: 57, stPerformance: "" },
        }),
      ...(["PUT SVO/Emp/CloseProject", process, plan, "[Project]", `ActualEnd:${never}`] as const),
      ...["Quantity:FLOAT=2.5", "Performance:STRING="],
    ],
    [
      () => goals().RateProject({ ...planKeys, nQuality: 0 }),
      "PUT SVO/Emp/RateProject",
      process,
      plan,
      "Quality:DWORD=0",
    ],
    [() => goals().ReOpenProject(planKeys), "PUT SVO/Emp/ReOpenProject", process, plan],
    [
      () =>
        goals().SaveRoutine({
          ...planKeys,
          iRoutine: { stName: "r", nWeight: 1, iSchdPrd: { nType: 1, nValue: 0, stBeginDay: "2024-03-01" } },
          gReviewers: reviewers,
        }),
      "PUT SVO/Emp/SaveRoutine",
      ...[process, plan, "[Routine]", "Number:STRING=", "Name:STRING=r", "Desc:STRING=", "Weight:DWORD=1"],
      ...["[Routine\\SchdPrd]", "Type:DWORD=1", `Begin Day:${march}`],
      ...["[Routine\\Reviewers]", "00:STRING=D,,3", "01:STRING=D,12,5"],
    ],
    [() => goals().CloseRoutine(planKeys), "POST SVO/Emp/CloseRoutine", process, plan],
    [() => goals().ReOpenRoutine(planKeys), "POST SVO/Emp/ReOpenRoutine", process, plan],
    [
      () => goals().ResetRoutineOverwriteMode({ ...planKeys, bOverwrite: false }),
      ...(["POST SVO/Emp/ResetRoutineOverwriteMode", process, plan, "Overwrite:BOOL=no"] as const),
    ],
    [
      () => goals().EvaluateRoutine({ ...planKeys, nScoreOrQuantity: 87.5, stPrdEnd: "1709251200000000" }),
      ...(["POST SVO/Emp/EvaluateRoutine", process, plan, "ScoreOrQuantity:FLOAT=87.5", `PrdEnd:${march}`] as const),
    ],
    [
      () => goals().AddDetailRecord({ ...planKeys, nDelta: -1, stDesc: "d", stOccurrenceDay: "2024-03-01" }),
      "POST SVO/Emp/AddDetailRecord",
      ...[process, plan, "[Record]", "Delta:FLOAT=-1", "Desc:STRING=d", `Occurrence Day:${march}`],
    ],
    [() => goals().RemoveSchedule(planKeys), "DELETE SVO/Emp/RemoveSchedule", process, plan],
    [() => goals().RetriveScheduleList({ nPeriod: 0 }), "POST SVO/Emp/RetriveScheduleList", "Period:DWORD=0"],
    [
      () => goals().SynGetRoutineById("9007199254740993", 3),
      ...(["POST SVO/Emp/RetriveRoutine", process, plan, "WithPermInfo:BOOL=yes"] as const),
    ],
    [
      () => goals().SynGetProjectById("9007199254740993", 3),
      ...(["POST SVO/Emp/RetriveProject", process, plan, "WithPermInfo:BOOL=no"] as const),
    ],
  ]);
});

describe("settings", () => {
  // A limit of 0 and a missing limit both become 30, and a missing offset becomes 0.
  each([
    [
      () => managers.GetPersonPeTargetMgr().listRevisions({ nId: 4, nLimit: 0 }),
      ...(["POST GoalTmpl/GetRevLst", "ID:DWORD=4", "Offset:DWORD=0", "Limit:DWORD=30"] as const),
    ],
    [
      () => managers.getPeriodMgr().listRevisions({ nId: 4 }),
      "POST Period/GetRevLst",
      "ID:DWORD=4",
      "Offset:DWORD=0",
      "Limit:DWORD=30",
    ],
    [() => managers.GetDptPeTargetMgr().remove(4), "DELETE DptTarget/Remove", "ID:DWORD=4"],
    [() => managers.GetGoalModelMgr().load(4), "POST EmpSample/Get", "ID:DWORD=4", "WithPermInfo:BOOL=yes"],
    [
      () => {
        const samples = managers.GetGoalModelMgr();
        // ResetByTreeNode is given no id and takes it from the current sample, so this has to be
        // set first, on the same manager.
        samples.getCurrent(true).nId = 4;
        // The path is joined with a backslash into the name `a\b`. The empty node still yields the
        // "[Sample]" heading, with no lines below it.
        return samples.ResetByTreeNode({}, ["a", "b"]);
      },
      ...(["POST EmpSample/Reset", "ID:DWORD=4", "Name:STRING=a\\b", "Deprecated:QWORD=0", "[Sample]"] as const),
    ],
  ]);
});

// Empty values are treated differently by operation. An empty report or comment is sent as an
// empty line, while an empty target category is left out. In the development plan, empty texts and
// lists are dropped, and if nothing remains the "[DevPlan]" heading goes too. Its lists are joined
// with backslashes, and an entry that contains one is put in backquotes: `a\b` and `c` become
// "`a\b`\c".
describe("evaluations", () => {
  const [feedback, departments, employees] = [
    () => managers.getFeedbackMgr(),
    () => managers.getDepartmentEvaluationMgr(),
    () => managers.getEmployeeEvaluationMgr(),
  ];
  const id = "9007199254740993";
  // The rows made from `reviewers`, here under a top-level heading; SaveRoutine puts the same rows
  // under "[Routine\Reviewers]".
  const Reviewers = ["[Reviewers]", "00:STRING=D,,3", "01:STRING=D,12,5"];
  // In the lists, a user or state of 0 means no filter and is left out, but period 0 is a real
  // value and is sent. GetPrePeriodEmpCheckById sends ID 0 and names the evaluation by user and
  // period instead. An adjusted grade of -1 goes out with its sign, although the line is typed
  // DWORD.
  each([
    [
      () => feedback().RetriveList({ nPeriod: 0, nUID: 0, nProcState: 0, nLimit: 30 }),
      ...(["POST SVO/360/RetriveList", "Limit:DWORD=30", "Period:DWORD=0"] as const),
    ],
    [
      () => feedback().Create360Check({ nUID: 5, nJobId: 3, gReviewersApplicant: reviewers }),
      ...(["POST SVO/360/Create", "UID:DWORD=5", "JobPos:DWORD=3", ...Reviewers] as const),
    ],
    [() => feedback().SaveDraft({ st360CheckId: id }), "POST SVO/360/SaveDraft", process],
    [
      () => feedback().Submit({ st360CheckId: id, gReviewersApplicant: reviewers }),
      ...(["POST SVO/360/Submit", process, ...Reviewers] as const),
    ],
    [
      () => feedback().Evaluate({ st360CheckID: id, stComments: "c", gScore: [[4, 90]] }),
      ...(["POST SVO/360/Evaluate", process, "Comments:STRING=c", "[Scores]", "4:DWORD=90"] as const),
    ],
    [
      () => feedback().Evaluate({ st360CheckID: id, stComments: "" }),
      "POST SVO/360/Evaluate",
      process,
      "Comments:STRING=",
    ],
    [() => feedback().remove(id), "DELETE SVO/360/Remove", process],
    [
      () => departments().CreateDptCheck({ stDptID: "12", stTargetCategory: "" }),
      ...(["POST SVO/Dpt/Create", "DptID:STRING=12"] as const),
    ],
    [
      () => departments().SaveReportDraft({ stDptCheckId: id, stReport: "r" }),
      ...(["PUT SVO/Dpt/SaveReportDraft", process, "Report:STRING=r"] as const),
    ],
    [
      () => departments().Submit({ stDptCheckId: id, stReport: "" }),
      ...(["PUT SVO/Dpt/Submit", process, "Report:STRING="] as const),
    ],
    [
      () =>
        departments().Approve({
          ...{ stDptCheckID: id, nResult: 0, stComments: "c", stTargetCategory: "t", gReviewersApplicant: reviewers },
        }),
      ...(["POST SVO/Dpt/Approve", process, "Result:DWORD=0", "Comments:STRING=c", "TargetCategory:STRING=t"] as const),
      ...Reviewers,
    ],
    [
      () => departments().SaveApproveDraft({ stDptCheckID: id, stComments: "c" }),
      ...(["POST SVO/Dpt/SaveApproveDraft", process, "Comments:STRING=c"] as const),
    ],
    [
      () => departments().DelAtt({ nAttID: "7", stProcID: id }),
      ...(["DELETE SVO/Dpt/ATT/RemoveFrom", "AttID:QWORD=7", "ProcID:QWORD=9007199254740993"] as const),
    ],
    [
      () => employees().RetriveList({ nOffset: 0, nProcState: 0 }),
      ...(["POST SVO/Emp/RetriveList", "Offset:DWORD=0"] as const),
    ],
    [
      () => employees().GetPrePeriodEmpCheckById(5, 2),
      ...(["POST SVO/Emp/Get", "ID:QWORD=0", "[UIDPRD]", "UID:DWORD=5", "PRD:DWORD=2"] as const),
    ],
    [
      () => employees().GetProcessByGoalManagerId({ nGoalManager: 5 }),
      ...(["POST SVO/Emp/Query", "[ProcessQuery]", "Offset:DWORD=0", "Limit:DWORD=1"] as const),
      ...[
        "[ProcessQuery\\Expr]",
        "[ProcessQuery\\Expr\\0000]",
        "Asso:DWORD=0",
        "Conj:DWORD=0",
        "Pred:DWORD=0",
        "Field:DWORD=5",
        "Oper:DWORD=0",
      ],
      "Rhs:STRING=5",
    ],
    [
      () => employees().ApproveFinal({ stEmpCheckID: id, nResult: 1, stComments: "", nAdjGrade: -1 }),
      ...(["PUT SVO/Emp/ApproveFinal", process, "Result:DWORD=1", "Comments:STRING="] as const),
      "AdjGrade:DWORD=-1",
    ],
    [
      () =>
        employees().SetGoalUplink({
          stWorkflowId: id,
          nGoalID: 2,
          stUpLinkWorkflowId: "9007199254740995",
          nUpLinkGoalId: 4,
        }),
      ...(["PUT SVO/Emp/SetGoalUplink", process, goal, "[Uplink]", "ProcID:QWORD=9007199254740995"] as const),
      "GoalID:DWORD=4",
    ],
    [
      () =>
        employees().UpdatePersonalDevPlan({
          ...{ stId: id, gstCompetencytobeimproved: ["a\\b", "c"], stAnnualImprovementPlan: "" },
          ...{ gstRequiredtraining: [], stAssessment: "x", stRemarks: "" },
        }),
      ...(["POST SVO/Emp/UpdatePersonalDevPlan", process, "[DevPlan]"] as const),
      ...["Competency to be improved:STRING=`a\\b`\\c", "Assessment:STRING=x"],
    ],
    [
      () =>
        employees().UpdatePersonalDevPlan({
          ...{ stId: id, gstCompetencytobeimproved: null, stAnnualImprovementPlan: "" },
          ...{ gstRequiredtraining: [], stAssessment: "", stRemarks: "" },
        }),
      ...(["POST SVO/Emp/UpdatePersonalDevPlan", process] as const),
    ],
  ]);
});
