/*
 * Plays evaluations through the client managers against an in-process practice server. The helper
 * `as` switches the server's acting user and chains requests, so that one test can act as
 * employee, manager, clerk and director in turn. The first test follows one evaluation from
 * creation to its closed state, including steps that must be refused. The second checks what
 * saving a project does to parts that are left out. Server and managers are replaced before each
 * test, so ids such as goal 1 can be written as constants.
 */
import { beforeEach, expect, it } from "vitest";
import type { InProcessServer } from "../../server/for-tests/in-process.ts";
import { parseTree } from "../../server/for-tests/ini.ts";
import type { Result } from "../../src/model/service.ts";
import { evaluationStates as states } from "./codes.ts";
import { startPractice } from "./for-tests/start-practice.ts";
import { CProject } from "./goals/records.ts";
import type { CHRPEModelMgr } from "./model-mgr.ts";

const [employee, manager, clerk, director] = [1, 2, 3, 4];
let server: InProcessServer;
let managers: CHRPEModelMgr;
beforeEach(async () => {
  ({ server, managers } = await startPractice());
});

/**
 * Gives the UTC day, because `toISOString` does: -1 is yesterday in UTC, whatever the local time
 * zone. Negative numbers lie in the past.
 */
const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);

/** Runs steps as this user until one fails. Returns its error's id, or "" if all succeeded. */
async function as(user: number, ...steps: (() => Promise<Result<unknown>>)[]): Promise<string> {
  // The user stays set after the call, so a later request outside `as` would run as the last user.
  // Steps are functions, because a request must not start before the previous one has succeeded.
  server.userId = user;
  for (const step of steps) {
    const result = await step();
    if (!result.bOk) return result.stErrId;
  }
  return "";
}

/** Moves the period's dates, so that the first or the second half has ended. */
async function endHalf(phase: "iMidterm" | "iFinal"): Promise<void> {
  // Loading must come first: the second step changes the loaded record in place, and `save` then
  // sends it.
  const periods = managers.getPeriodMgr();
  const error = await as(
    clerk,
    () => periods.load(2),
    () => {
      const { iEmployeePePrdDef: phases } = periods.getCurrent();
      // Today has to fall into the wanted phase. For "iMidterm", the mid-term runs from yesterday
      // to tomorrow and the final phase begins tomorrow. For "iFinal", the mid-term ended
      // yesterday and the final phase begins today.
      phases.iMidterm = {
        stBegin: dayFromNow(phase === "iFinal" ? -2 : -1),
        stEnd: dayFromNow(phase === "iFinal" ? -1 : 1),
      };
      phases.iFinal.stBegin = dayFromNow(phase === "iFinal" ? 0 : 1);
      return periods.save();
    },
  );
  expect(error).toBe("");
}

it("an employee's evaluation runs from the plan to the final grade", async () => {
  const [processes, goals] = [managers.getEmployeeEvaluationMgr(), managers.GetEmpGoalMgr()];
  // Reloads the evaluation before reading its state, as the current record may be older than the
  // last action. It uses `stEmpCheckID`, which is declared further down, so it can't be called
  // before the evaluation is created.
  const stateNow = async () => {
    await as(employee, () => processes.GetById(stEmpCheckID));
    return processes.getCurrent()!.nState;
  };
  expect(await as(clerk, () => processes.CreateEmpCheck({ nEmpUid: employee }))).toBe("");
  const stEmpCheckID = processes.getCurrent()!.stId;
  const process = { stEmpCheckID };
  const inEvaluation = { stWorkFlowId: stEmpCheckID };

  // the employee plans goals, and the managers approve the plan
  const goal = { nId: 0 };
  // CreateGoal puts the new goal's id into its last argument. The later steps read `goal.nId` only
  // when they run, so they send 1 and not the initial 0.
  const planned = await as(
    employee,
    () => goals.CreateGoal({ ...inEvaluation, iBasicInfo: { stName: "Revenue", nPercentage: 90 } }, null, null, goal),
    () =>
      goals.CreateProject({
        ...inEvaluation,
        nGoalID: goal.nId,
        iProject: { stName: "Fair", nPM: employee, nWeight: 1, stBegin: dayFromNow(-60), stSchdEnd: dayFromNow(3) },
        gCoworkers: [["D,", "", 3]],
      }),
    () =>
      goals.CreateRoutine({
        ...inEvaluation,
        nGoalID: goal.nId,
        iRoutine: { stName: "Calls", nWeight: 3, iSchdPrd: { nType: 2, nValue: 0, stBeginDay: dayFromNow(-15) } },
        gReviewers: [["D", 11, 1]],
      }),
  );
  expect([planned, goal.nId]).toEqual(["", 1]);
  // The only goal has 90 percent, so the plan is refused and stays in planning. It is accepted
  // once the goal is raised to 100.
  expect(await as(employee, () => processes.SubmitPlan(process))).toBe("err.pe.emp.sum_of_percentage");
  expect(await stateNow()).toBe(states.nPLANING);
  // Result 0 approves. Result 1, used once below, sends the plan back to planning. The final
  // approval reuses this object, too.
  const approve = { ...process, nResult: 0, stComments: "fine" };
  expect(
    await as(
      employee,
      () => goals.SaveGoal({ ...inEvaluation, nGoalID: 1, iBasicInfo: { stName: "Revenue", nPercentage: 100 } }),
      () => processes.SubmitPlan(process),
    ),
  ).toBe("");
  // employees can't approve their own plan, and the director's turn comes after the manager's
  expect(await as(employee, () => processes.ApprovePlan(approve))).toBe("err.websvo.no_right");
  // The director is refused here because the manager hasn't approved yet. The same call succeeds
  // after the manager's approval.
  expect(await as(director, () => processes.ReexamPlan(approve))).toBe("err.pe.out_of_turn");
  expect(await as(manager, () => processes.ApprovePlan({ ...approve, nResult: 1, stComments: "more" }))).toBe("");
  expect(await stateNow()).toBe(states.nPLANING);
  // A returned plan has to pass the whole chain again: submission, manager, director.
  expect(await as(employee, () => processes.SubmitPlan(process))).toBe("");
  expect(await as(manager, () => processes.ApprovePlan(approve))).toBe("");
  expect(await as(director, () => processes.ReexamPlan(approve))).toBe("");

  // the mid-term evaluation, after the first half
  await endHalf("iMidterm");
  expect(await stateNow()).toBe(states.nMIDTERM_SELF);
  // Projects and routines share one sequence of ids within the evaluation: the project was created
  // first and is 1, the routine is 2.
  const [project, routine] = [
    { ...inEvaluation, nSchdID: 1 },
    { ...inEvaluation, nSchdID: 2 },
  ];
  // The submitted report replaces the draft, so the final record must contain "half way". The
  // detail record is dated one day after the routine's begin, which puts it into the first period.
  expect(
    await as(
      employee,
      () => processes.SaveMidtermSelfAsse({ ...process, stReport: "draft" }),
      () => processes.SubmitMidtermSelfAsse({ ...process, stReport: "half way" }),
      () =>
        goals.AddDetailRecord({
          ...routine,
          nDelta: -2.5,
          stDesc: "missed",
          stOccurrenceDay: dayFromNow(-14),
        }),
    ),
  ).toBe("");
  expect(await as(manager, () => processes.SubmitMidtermMgrEval({ ...process, stReport: "go on" }))).toBe("");

  // the second half, in which projects are closed and routines evaluated
  expect(
    await as(
      employee,
      () =>
        goals.CloseProject({
          ...project,
          iProject: { stActualEnd: dayFromNow(0), nPercentage: 57, nQuality: 4, stPerformance: "p" },
        }),
      () => goals.RetriveRoutine(routine),
      () => goals.RetriveProject(project),
    ),
  ).toBe("");
  // Coworkers come back with a key in front and the number as text: `["D,", "", 3]` was sent,
  // `["00", "D,", "", "3"]` is read.
  expect(goals.GetCurProject()).toMatchObject({ nPercentage: 57, _nState: 2, gCoworkers: [["00", "D,", "", "3"]] });
  const periods = goals.GetCurRoutine()!.gEvaList;
  // The record of -2.5 counts in the first period only: 100 - 2.5 = 97.5, which is expected as 98.
  // The second period has no record and keeps 100.
  expect(periods.map((row) => [row[2], row[9]])).toEqual([
    [-2.5, 98],
    ["", 100],
  ]);
  // The manager's list has the routine, which is still to be evaluated, but not the project closed
  // above.
  await as(manager, () => goals.RetriveScheduleList({ nExportFor: 0 }));
  expect(goals.GetPlanInfo(0).map((row) => [row[8], row[10], row[12], row[14]])).toEqual([
    ["Calls", "林悦", "Evaluating", "Routines"],
  ]);
  // Makes one step for each period, identified by its end day from the row's first column. `as`
  // then runs the steps one after the other.
  const evaluate =
    ([stPrdEnd]: (typeof periods)[number]) =>
    () =>
      goals.EvaluateRoutine({ ...routine, nScoreOrQuantity: 87.5, stPrdEnd });
  expect(await as(manager, ...periods.map(evaluate))).toBe("");

  // the final evaluation
  await endHalf("iFinal");
  expect(await as(employee, () => processes.SubmitFinalSelfAsse({ ...process, stReport: "done" }))).toBe("");
  const iEvalInfo = {
    ...{ stManagerEvaluation: "good", nScoreAdjustment: 9 },
    ...{ nPerformance: 4, nAttitude: 5, nKnowledge: 3, nSkill: 3, nDisciplined: 5 },
  };
  // An adjustment of 9 is refused. The object is then changed in place and sent again with -1.5.
  expect(await as(manager, () => processes.SubmitFinalMgrEval({ ...process, iEvalInfo }))).toBe(
    "err.pe.emp.adj_score_overflow",
  );
  iEvalInfo.nScoreAdjustment = -1.5;
  expect(await as(manager, () => processes.SubmitFinalMgrEval({ ...process, iEvalInfo }))).toBe("");
  expect(await as(director, () => processes.ApproveFinal({ ...approve, nAdjGrade: -1 }))).toBe("");
  const iConfirmInfo = { bHaveOneonone: true, stEmployeeFeedback: "thanks" };
  expect(await as(employee, () => processes.SubmitFinalConfirm({ ...process, iConfirmInfo }))).toBe("");
  expect(await as(clerk, () => processes.DoHrConfirmation(process))).toBe("");

  // the stored record has all values
  expect(await stateNow()).toBe(states.nCLOSED);
  // This is the closed record, because `stateNow` has just reloaded it.
  const record = processes.getCurrent()!;
  expect(record.iMidterm).toEqual({ stSelfassessment: "half way", stManagerEvaluation: "go on" });
  expect(record.iFinal).toMatchObject({
    ...{ stSelfassessment: "done", stManagerEvaluation: "good", nScoreAdjustment: -1.5, nGradeAdjustment: -1 },
    ...{ bHaveOneonone: true, stEmployeeFeedback: "thanks", Evaluation: { nAttitude: 5 } },
  });
  // The routine's 87.5 is the score given to both of its periods, and the project's 57 is the
  // percentage set when it was closed.
  expect(record.GetGoals()[0]![11]).toEqual([
    ["1", 1, "G1.1", "Fair", 2, 1, 57, expect.any(String), ""],
    ["2", 2, "G1.2", "Calls", 1, 3, 87.5, expect.any(String), "Evaluated"],
  ]);
  // The score is the weighted mean plus the manager's adjustment: (1 × 57 + 3 × 87.5) / 4 =
  // 79.875, and 79.875 - 1.5 = 78.375. Empty entries among the operations aren't counted.
  expect([record.nFinalScore, record.nFinalGrade, record.gOperations.filter(Boolean).length]).toEqual([78.375, 2, 13]);
});

it("saving a project replaces its data: omitted parts are removed", async () => {
  const [processes, goals] = [managers.getEmployeeEvaluationMgr(), managers.GetEmpGoalMgr()];
  await as(clerk, () => processes.CreateEmpCheck({ nEmpUid: employee }));
  const inEvaluation = { stWorkFlowId: processes.getCurrent()!.stId };
  const plan = { ...inEvaluation, nSchdID: 1 };
  // Reads the ration from a small tree, so that it has the same shape as in a loaded project.
  const { iRation } = new CProject(0, parseTree("[Ration]\nUnit:STRING=kg"));
  // Loads the project again, so that the test compares what the server stored and not what was
  // sent.
  const read = async () => {
    expect(await as(employee, () => goals.RetriveProject(plan))).toBe("");
    const { stName, bExistRation, gCoworkers } = goals.GetCurProject()!;
    return [stName, bExistRation, gCoworkers.length];
  };
  const error = await as(
    employee,
    () => goals.CreateGoal({ ...inEvaluation, iBasicInfo: { stName: "g", nPercentage: 100 } }),
    () =>
      goals.CreateProject({
        ...inEvaluation,
        nGoalID: 1,
        iProject: { stName: "a", iRation },
        gCoworkers: [["D,", "", 3]],
      }),
  );
  expect([error, await read()]).toEqual(["", ["a", true, 1]]);
  // `iRation` is left out and the coworker list is empty. Both must be gone afterwards, so a
  // caller has to send everything that it wants to keep.
  await as(employee, () => goals.SaveProject({ ...plan, iProject: { stName: "b" }, gCoworkers: [] }));
  expect(await read()).toEqual(["b", false, 0]);
});
