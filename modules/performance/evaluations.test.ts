/** Whole evaluations on the practice server, from their creation to the scores. */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import type { InProcessServer } from "../../server/for-tests/in-process.ts";
import { todoStoreOf } from "../../server/todos.ts";
import type { Result } from "../../src/model/service.ts";
import { evaluationStates } from "./codes.ts";
import { startPractice } from "./for-tests/start-practice.ts";
import type { CHRPEModelMgr } from "./model-mgr.ts";

/**
 * User ids in the practice company. They serve both as the acting user and as the person in a
 * request.
 */
const [employee, manager, clerk, director] = [1, 2, 3, 4];
let server: InProcessServer;
let managers: CHRPEModelMgr;
beforeEach(async () => {
  ({ server, managers } = await startPractice());
});

/** Runs an operation as this user. Returns the error's id, or "" if it succeeded. */
async function as(user: number, run: () => Promise<Result<unknown>>): Promise<string> {
  // The user stays set after the call. Requests made without `as` therefore run as whoever acted
  // last, such as the manager in the 360-degree query below.
  server.userId = user;
  const result = await run();
  return result.bOk ? "" : result.stErrId;
}

/** Returns [owner, cause] of each to-do of this type. Sample to-dos, which have no evaluation, are left out. */
const todosOfType = (wanted: number) =>
  [employee, manager, director].flatMap((owner) =>
    todoStoreOf(server.company)
      .listTodosOf(server.company.people.get(owner)!)
      .filter(({ type, content }) => type === wanted && content.ReadQWord("", "ProcID") !== "0")
      .map(({ content }) => [owner, content.ReadDWord("", "Caused By")]),
  );

it("360-degree feedback: an employee's department scores their competencies", async () => {
  const feedback = managers.getFeedbackMgr();
  const gReviewersApplicant: [string, string, number][] = [["D,", "", 3]];
  const begin = () => feedback.Create360Check({ nUID: employee, nJobId: 3, gReviewersApplicant: [["D", "13", 1]] });
  // Employees may not start feedback, not even about themselves.
  expect(await as(employee, begin)).toBe("err.websvo.no_right");
  expect(await as(manager, begin)).toBe("");
  // Creating leaves the new evaluation as the current record, which is where its id comes from.
  const id = feedback.getCurrent()!.stId;
  expect(await as(manager, () => feedback.Submit({ st360CheckId: id, gReviewersApplicant }))).toBe("");
  expect(todosOfType(66065)).toEqual([[manager, 1]]);
  // Returns a function instead of a running request, so that `as` can set the user before anything
  // is sent.
  const evaluate = (score: number) => () =>
    feedback.Evaluate({
      st360CheckID: id,
      stComments: `c${score}`,
      gScore: [
        [1, score],
        [2, 50],
      ],
    });
  // The evaluated employee isn't among the reviewers and gets an error. The scores checked below
  // show that this attempt with 100 left no trace.
  expect(await as(employee, evaluate(100))).toBe("err.websvo.no_record");
  expect(await as(manager, evaluate(80))).toBe("");
  expect(await as(manager, () => feedback.GetById(id))).toBe("");
  const record = feedback.getCurrent()!;
  // The final score is the plain mean, (80 + 50) / 2 = 65. Weighting by the middle numbers 2 and 1
  // would give 70 instead.
  expect([record.gCmpMdl, record.nFinalScore, record.gEvalComments, record.ScoreCanEdit()]).toEqual([
    [
      [1, 2, 80],
      [2, 1, 50],
    ],
    65,
    [{ stComments: "c80" }],
    true,
  ]);
  // The query object also receives the answer: the rows arrive in its member `ggmixResults`.
  const query: { nPeriod: number; ggmixResults?: unknown[][] } = { nPeriod: 2 };
  await feedback.RetriveList(query);
  // Cells 0 to 10 hold ids, numbers and times. From cell 11 on come the texts: employee, position,
  // creator, state and period.
  expect(query.ggmixResults!.map((row) => row.slice(11))).toEqual([
    ["林悦", "销售代表 [S01]", "陈悦", "Evaluating", expect.any(String)],
  ]);
});

it("a department's report is rejected, submitted again and approved; then its targets are scored", async () => {
  const departments = managers.getDepartmentEvaluationMgr();
  const begin = () => departments.CreateDptCheck({ stDptID: "11", stTargetCategory: "销售" });
  expect(await as(clerk, begin)).toBe("");
  const id = departments.getCurrent()!.stId;
  const report = { stDptCheckId: id, stReport: "r" };
  const decide = (nResult: number) => () =>
    departments.Approve({
      stDptCheckID: id,
      nResult,
      stComments: "",
      gReviewersApplicant: [["D", "11", 1]],
    });
  // The director can't decide before the manager has submitted a report.
  expect(await as(director, decide(0))).toBe("err.pe.out_of_turn");
  // Each step names the user, the action and the to-dos expected afterwards, as pairs of owner and
  // cause. The result 1 sends the evaluation back to the manager, who submits again; the result 0
  // approves it and asks both members of the department for scores.
  for (const [user, run, next] of [
    [manager, () => departments.Submit(report), [[director, 2]]],
    [director, decide(1), [[manager, 3]]],
    [manager, () => departments.Submit(report), [[director, 2]]],
    [
      director,
      decide(0),
      [
        [employee, 4],
        [manager, 4],
      ],
    ],
  ] as const) {
    expect(await as(user, run)).toBe("");
    // Compares the complete list, so a step must also remove the to-dos of the step before.
    expect(todosOfType(66064)).toEqual(next);
  }
  // Scores only target 1, so target 2 keeps an empty score in the record below.
  expect(await as(employee, () => departments.Evaluate({ stDptCheckID: id, stComments: "", gScore: [[1, 15]] }))).toBe(
    "",
  );
  expect(await as(employee, () => departments.GetById(id))).toBe("");
  const record = departments.getCurrent()!;
  // The count of reviewers is 1 because only one of the two people asked has scored so far.
  expect([record.stReport, record.gDptPeTarget, record.tblTargetLevel[1]!.at(-1), record.nReviewerCount]).toEqual([
    "r",
    [
      ["1", "新客户", 15, 1],
      ["2", "回款", "", 2],
    ],
    [3, "超过计划", "20-29"],
    1,
  ]);
});

it("distributing grades only changes the closed evaluations of the period", async () => {
  const employees = managers.getEmployeeEvaluationMgr();
  const ids: string[] = [];
  for (const nEmpUid of [1, 5, 10]) {
    expect(await as(clerk, () => employees.CreateEmpCheck({ nEmpUid }))).toBe("");
    ids.push(employees.getCurrent()!.stId);
  }
  // The first employee already has an evaluation from the loop, so a second one is refused.
  expect(await as(clerk, () => employees.CreateEmpCheck({ nEmpUid: 1 }))).toBe("err.websvo.duplicated");
  // Closes the first two evaluations and leaves the third open, as the one that the distribution
  // must not touch. The employee's own attempt to close has to fail each time.
  for (const stEmpCheckID of ids.slice(0, 2)) {
    expect(await as(employee, () => employees.CloseProcess({ stEmpCheckID, stComments: "" }))).toMatch(/^err/);
    expect(await as(clerk, () => employees.CloseProcess({ stEmpCheckID, stComments: "left" }))).toBe("");
  }
  // The condition holds a reference to this tree. Writing the expression into it later therefore
  // changes what `distribute` sends.
  const cfgQueryExprData = new CConfig();
  const gQueryCondition = [{ stQueryKey: "ProcessQuery", cfgQueryExprData }];
  // With two closed evaluations, half of them for grade 5 and half for grade 3 means one of each.
  const iGrade = {
    nGrade5Percentage: 50,
    nGrade4Percentage: 0,
    nGrade3Percentage: 50,
    nGrade2Percentage: 0,
    nGrade1Percentage: 0,
  };
  const distribute = () => employees.GradeAutoDistribution({ gQueryCondition, iGrade });
  // An empty query names no period and is refused; the expression written below satisfies the
  // check.
  expect(await as(clerk, distribute)).toBe("err.pe.emp.no_period_query");
  cfgQueryExprData.WriteDWord("Expr\\0000", "Field", 3);
  cfgQueryExprData.WriteString("Expr\\0000", "Rhs", "2");
  expect(await as(clerk, distribute)).toBe("");
  await employees.AdvQuery(gQueryCondition);
  // The rows are attached to the array of conditions itself as an extra property, hence the cast.
  const found = (gQueryCondition as { ggmixResults?: unknown[][] }).ggmixResults!;
  // Cells 6 and 12 are the state and the grade. The default sort compares the pairs as texts:
  // "257,0" comes before "3332,3" and "3332,5".
  expect(found.map((row) => [row[6], row[12]]).sort()).toEqual([
    [evaluationStates.nPLANING, 0],
    [evaluationStates.nCLOSED, 3],
    [evaluationStates.nCLOSED, 5],
  ]);
  let grades: CConfig | undefined;
  // The statistics reach the caller through the callback, not through the returned result.
  await employees.SalaryGradeStatistics(new CConfig(), (response: CConfig) => (grades = response));
  expect(grades!.ReadDWord("", "Grade 5")).toBe(1);
  // Even a closed evaluation can be set back to an earlier phase.
  expect(
    await as(clerk, () =>
      employees.BackToState({ stEmpCheckID: ids[0]!, nState: evaluationStates.nFIRST_HALF, stComments: "" }),
    ),
  ).toBe("");
});
