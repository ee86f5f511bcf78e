/** Results of the managers' operations, also after a failure. */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import shellPack from "../../lpk/en/main/shell.json";
import { parseTree } from "../../server/for-tests/ini.ts";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { models, setModels } from "../../src/app/models.ts";
import { pageUi } from "../../src/app/page-ui.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { setTransport } from "../../src/net/transport.ts";
import { addWorkflowManagers } from "../../src/workflow/model/workflow-models.ts";
import type { C360Check } from "./evaluations/records.ts";
import evaluations from "./lpk/en/evaluations.json";
import todoTexts from "./lpk/en/todos.json";
import { CHRPEModelMgr } from "./model-mgr.ts";
import { messageTextGetters, todoTypes } from "./todos.ts";

/**
 * Created anew before each test, so no test sees the current records or tables of another.
 */
let managers: CHRPEModelMgr;
/** Response bodies by the last part of the URL. All other requests fail. */
let answers: Record<string, string>;
/** The last parts of the requested URLs. */
let requested: string[];
/**
 * The markup of the message boxes that were shown. It lets tests check whether a failure was
 * reported to the user.
 */
let boxes: string[];
// Replaces the language pack, message boxes and transport, so that the managers run without a page
// or a server.
beforeEach(() => {
  setLanguagePack(new CLangPack({ ...shellPack, ...evaluations, ...todoTexts }));
  [answers, requested, boxes] = [{}, [], []];
  pageUi.showBox = ({ markup }) => boxes.push(markup);
  setTransport(async ({ url }) => {
    // The base makes relative URLs parseable. Just the last part of the path is kept, so requests
    // of different managers with the same last part, such as RetriveList, share one answer.
    const name = new URL(url, "http://localhost").pathname.split("/").at(-1)!;
    requested.push(name);
    // Turns line breaks and the indentation after them into CRLF, so answers can be written as
    // indented templates. An empty text is still a successful answer; a missing one is a failure
    // with status 500.
    const text = answers[name]?.replace(/\n\s*/g, "\r\n");
    return {
      status: text === undefined ? 500 : 200,
      // Gives the same error code for whatever header is asked for, which is why failed calls
      // report "err.x" below.
      header: () => (text === undefined ? "err.x" : null),
      text: text ?? "",
    };
  });
  managers = new CHRPEModelMgr();
  // Called without a response, as it also sets up the query fields that a later test examines.
  managers.reuseStartupResponse();
  // To-do texts and lists are reached through models(), so the new managers must be registered
  // there, too.
  setModels(Object.assign(addWorkflowManagers(new CModelMgr()), { mdlHrPeMgr: managers }));
});

it("lists and queries fill the caller's query object, and empty it after a failure", async () => {
  const [feedback, departments] = [managers.getFeedbackMgr(), managers.getDepartmentEvaluationMgr()];
  // The two managers fill different properties: feedback uses ggmixResults, departments
  // ggmixResult.
  const query: { ggmixResults?: unknown[][]; ggmixResult?: unknown[][] } = {};
  // Key 2 is missing from the list, to show that rows are placed by their key and not appended.
  answers = {
    RetriveList: "[0]\nID:QWORD=1\n[1]\nID:QWORD=2\n[3]\nID:QWORD=3",
    Query: "[0001]\nID:QWORD=9007199254740993",
  };
  await feedback.RetriveList(query);
  // The highest key is 3, so the length is 4 and index 2 is a hole. The row at index 3 has its ID
  // as text in cell 1.
  expect([query.ggmixResults!.length, 2 in query.ggmixResults!, query.ggmixResults![3]![1]]).toEqual([4, false, "3"]);
  await departments.RetriveList(query);
  expect(query.ggmixResult!.length).toBe(4);
  // The conditions are an array that also carries the result properties, because the query writes
  // its results to the same object that holds the conditions.
  const conditions = Object.assign([{ stQueryKey: "A", bWithLimit: true, cfgQueryExprData: new CConfig() }], query);
  await feedback.AdvQuery(conditions, { nStart: 20, nLimit: 10 });
  // This ID is 2^53 + 1, which a number can't represent. The check fails if the ID is converted to
  // a number on the way.
  expect(conditions.ggmixResults![1]![1]).toBe("9007199254740993");
  // The start of the page is written into the caller's expression tree as its offset.
  expect(conditions[0]!.cfgQueryExprData.ReadDWord("", "Offset")).toBe(20);
  // From here on every request fails, and the old rows must give way to empty arrays.
  answers = {};
  await feedback.RetriveList(query);
  await feedback.AdvQuery(conditions);
  expect([query.ggmixResults, conditions.ggmixResults]).toEqual([[], []]);
});

it("loading creates the current record at once; separately loaded records don't change it", async () => {
  const employees = managers.getEmployeeEvaluationMgr();
  expect(employees.getCurrent()).toBeUndefined();
  const calls: unknown[][] = [];
  const callers = new Set<unknown>();
  // An ordinary function, not an arrow function, because the test also records which "this" the
  // callback gets.
  function callback(this: unknown, ...args: unknown[]) {
    calls.push(args);
    callers.add(this);
  }
  await employees.GetById("5", callback);
  // The request failed, yet a current record exists. It still has the ID "0" of a new record
  // instead of the requested "5".
  expect([employees.getCurrent()!.stId, calls[0]!.slice(0, 2)]).toEqual(["0", [false, "err.x"]]);

  // The feedback is put into the given object. The manager's own current record stays undefined,
  // even though the request failed.
  const temporary: { stId: string; iOut360?: C360Check } = { stId: "7" };
  await managers.getFeedbackMgr().Get360ForTempUse(temporary);
  expect([temporary.iOut360!.stId, managers.getFeedbackMgr().getCurrent()]).toEqual(["0", undefined]);

  // Empties the array in place, since the callback holds on to this same array.
  calls.length = 0;
  await employees.GetPrePeriodEmpCheckById(5, 2, callback);
  await employees.GetProcessByGoalManagerId({ nGoalManager: 5 }, callback);
  await managers.GetEmpGoalMgr().GetScheduleType({ stWorkFlowId: "1", nSchdID: 2 }, callback);
  // The same three calls are repeated with successful answers. The empty text for Query is a
  // success without rows, unlike a missing answer.
  answers = { Get: "ID:QWORD=8", Query: "", GetScheduleType: "Type:DWORD=2", Create: "" };
  await employees.GetPrePeriodEmpCheckById(5, 2, callback);
  await employees.GetProcessByGoalManagerId({ nGoalManager: 5 }, callback);
  await managers.GetEmpGoalMgr().GetScheduleType({ stWorkFlowId: "1", nSchdID: 2 }, callback);
  // The first three entries are the failures, the last three the successes. The argument order
  // differs: GetProcessByGoalManagerId passes its value first and the success flag second, the
  // other two do the reverse.
  expect(calls.map((args) => args.slice(0, 3))).toEqual([
    [false, null, "err.x"],
    ["", false, "err.x"],
    [false, null, "err.x"],
    [true, expect.objectContaining({ stSeq: "8", stId: "8" }), ""],
    ["", true, ""],
    [true, 2, ""],
  ]);
  // No call gave a scope, so "this" is the manager that ran the operation.
  expect(callers).toEqual(new Set([employees, managers.GetEmpGoalMgr()]));
  // The changed ID marks the old record. After the creation the current ID is "0" again, so a new
  // record has taken its place.
  employees.getCurrent(true)!.stId = "3";
  await employees.CreateEmpCheck({ nEmpUid: 5 });
  expect(employees.getCurrent()!.stId).toBe("0");
});

it("a report's attachments can be added and removed", () => {
  const departments = managers.getDepartmentEvaluationMgr();
  departments.getCurrent(true);
  // Before the first upload the record reports an empty attachment with ID "0".
  expect(departments.GetNewUpdateAttInfo()).toEqual(["0", "", ""]);
  for (const [id, type] of [
    [7, "text/plain"],
    [8, "image/png"],
  ]) {
    // Imitates the upload response: one value per line, as name, type and value separated by
    // commas.
    departments.onAttachmentUploaded(`,ID,QWORD,${id}\r\n,Name,STRING,f${id}\r\n,Type,STRING,${type}\r\n`);
  }
  const record = departments.getCurrent()!;
  // The text file isn't found as an image, but the picture is. The last upload is the one reported
  // as new.
  expect([record.GetCurSelAttImg("8")?.text, record.GetCurSelAttImg("7"), departments.GetNewUpdateAttInfo()]).toEqual([
    "f8",
    undefined,
    ["8", "f8", "image/png"],
  ]);
  // Two attachments were added and one must remain, so the call without an ID may not remove the
  // other one.
  departments.RemoveTblAtt("7");
  departments.RemoveTblAtt();
  expect(record.iAttInfo.GetAttInfo().length).toBe(1);
});

it("a late response doesn't overwrite a goal that was created meanwhile", async () => {
  const goals = managers.GetEmpGoalMgr();
  answers = { RetriveGoal: "Name:STRING=late" };
  // Not awaited, so that the next line creates a goal while the request is still under way.
  const loading = goals.RetriveGoal({ stEmpCheckID: "1", nGoalID: 2 });
  const created = goals.GetCurGoal(true)!;
  await loading;
  // The late name was dropped, and the created goal is still the current one.
  expect([created.stName, goals.GetCurGoal() === created]).toEqual(["", true]);
  // Nothing is created during this second request, so the response fills the existing goal, which
  // also takes over the requested ID 2.
  await goals.RetriveGoal({ stEmpCheckID: "1", nGoalID: 2 });
  expect([created.nId, created.stName]).toEqual([2, "late"]);
});

it("late ids are written into the record that was sent, not into a newer one", async () => {
  answers = { Get: "Name:STRING=late", Create: "ID:QWORD=7", CreateGoal: "ID:DWORD=8" };
  const [periods, departments, goals] = [
    managers.getPeriodMgr(),
    managers.getDepartmentEvaluationMgr(),
    managers.GetEmpGoalMgr(),
  ];
  // Keeps the records that are current when the requests start, because the next step replaces
  // them.
  const sent = [departments.getCurrent(true)!, goals.GetCurGoal(true)!] as const;
  const requests = [
    periods.load(5),
    departments.CreateDptCheck({ stDptID: "1" }),
    goals.CreateGoal({ stWorkFlowId: "1", iBasicInfo: {} }),
  ];
  // Creates newer records before any response has been handled. Awaiting a request earlier would
  // defeat the test.
  const newer = [periods.getCurrent(true), departments.getCurrent(true)!, goals.GetCurGoal(true)!] as const;
  await Promise.all(requests);
  // The newer records keep their empty name and IDs, while the IDs 7 and 8 arrive in the records
  // that were sent.
  expect([periods.getCurrent() === newer[0], newer[0].stName, newer[1].stId, newer[2].nId]).toEqual([true, "", "0", 0]);
  expect([sent[0].stId, sent[1].nId]).toEqual(["7", 8]);
});

it("creating a goal or plan doesn't create a current record", async () => {
  answers = { CreateGoal: "ID:DWORD=8", CreateProject: "ID:DWORD=9", CreateRoutine: "ID:DWORD=9" };
  const goals = managers.GetEmpGoalMgr();
  // The new goal's ID is handed back through this object, passed after the callback and its scope.
  const out = { nId: 0 };
  await goals.CreateGoal({ stWorkFlowId: "1", iBasicInfo: {} }, null, null, out);
  await goals.CreateProject({ stWorkFlowId: "1", nGoalID: 8, iProject: {} });
  await goals.CreateRoutine({ stWorkFlowId: "1", nGoalID: 8, iRoutine: {} });
  expect([out.nId, goals.GetCurGoal(), goals.GetCurProject(), goals.GetCurRoutine()]).toEqual([
    8,
    undefined,
    undefined,
    undefined,
  ]);
});

it("open plans don't include closed ones, nor routines whose evaluation status is above the warning level", async () => {
  const goals = managers.GetEmpGoalMgr();
  // Project 1 is dropped for its state 2 and project 4 stays. Routine 2 is dropped because its
  // status 1 is above the initial warning level; routine 3 has status 0 and routine 5 has none, so
  // both stay.
  answers = {
    RetriveGoal: `[Project\\1]\nState:DWORD=2\n[Project\\4]\nState:DWORD=1\nName:STRING=p
      [Routine\\2]\nState:DWORD=1\nEvalStatus:DWORD=1\n[Routine\\3]\nState:DWORD=0\nEvalStatus:DWORD=0\n[Routine\\5]\nState:DWORD=1`,
  };
  const query: { stEmpCheckID: string; gnGoalIds: number[]; bHaveProject?: boolean } = {
    stEmpCheckID: "1",
    gnGoalIds: [],
  };
  // Without goal IDs, or without a query at all, the result is empty and no request is sent.
  expect([await goals.GetOnGoingPlanByGoalIds(query), await goals.GetOnGoingPlanByGoalIds(), requested]).toEqual([
    [],
    [],
    [],
  ]);
  query.gnGoalIds = [7];
  const rows = await goals.GetOnGoingPlanByGoalIds(query);
  // Cell 4 tells projects (1) from routines (2). Cell 7 is the status title, which is empty for
  // projects and for routines without a status.
  expect(rows.map(([id, , , , type, , , status]) => [id, type, status])).toEqual([
    ["4", 1, ""],
    ["3", 2, "Not evaluated"],
    ["5", 2, ""],
  ]);
  expect(query.bHaveProject).toBe(true);
  // At level 1, routine 2 with status 1 is no longer above the limit, so the three rows become
  // four.
  managers.getEmployeeEvaluationMgr().SetAdvOptInfo(parseTree("Warning Level:DWORD=1"));
  expect((await goals.GetOnGoingPlanByGoalIds(query)).length).toBe(4);
});

it("the start-up request fills the tables that its response contains; a failure changes nothing", async () => {
  const row = "Name:STRING=a\nDeprecated:QWORD=0";
  // The response has two of the parts. The goal samples aren't among them, so their table must
  // stay empty.
  answers = { BatchRetriveList: `[GoalTmpl\\Content\\3]\n${row}\n[EmpSvoAdvOpt]\nWarning Level:DWORD=2` };
  await managers.BatchRetriveList();
  answers = {};
  // This request fails. The loaded row and options must survive it, and no message box may appear.
  await managers.BatchRetriveList({ bShowLoadMask: false });
  expect([
    managers.GetPersonPeTargetMgr().GetNameById(3),
    managers.GetGoalModelMgr().GetGoalModelInfo(),
    boxes,
  ]).toEqual(["a [3]", [], []]);
  expect(managers.getEmployeeEvaluationMgr().GetAdvOptInfo().ReadDWord("", "Warning Level")).toBe(2);
  // The sequence has four requests, but a single box is expected although the server answers none
  // of them.
  await managers.RefreshAll();
  expect([boxes.length, requested.at(-1)]).toEqual([1, "RetriveList"]);
});

it("each query field of the evaluations has its operators and editor", () => {
  const manager = managers.getFeedbackMgr() as unknown as Record<string, () => never[]>;
  expect(manager.GetAdvQuerFieldComboData!()).toHaveLength(10);
  const editor = { m_cmbQueryOpEditor: { store: { loadData: (rows: unknown[]) => loaded.push(rows.length) } } };
  const loaded: number[] = [];
  type Leaf = { text: string; stId: number; fnBeforeEdit(this: object, event: object): void };
  const leaves = manager.GetAdvQueryFieldTreeData!() as Leaf[];
  const edit = (leaf: Leaf, column: number) =>
    leaf.fnBeforeEdit.call(editor, { column, record: { get: () => leaf.stId } });
  // Column 4 holds the operator, so editing it loads the operators that suit the field. The ten
  // counts below follow the order of the leaves.
  for (const leaf of leaves) edit(leaf, 4);
  expect(loaded).toEqual([2, 6, 2, 2, 2, 2, 2, 6, 6, 8]);
  // Column 5 holds the value. For this field the editor becomes a combo box with three choices.
  edit(leaves[3]!, 5);
  expect(editor).toMatchObject({
    m_stValueEditorType: "combo",
    bDisableEdit: true,
    m_gValueEditorValue: { length: 3 },
  });
  edit(leaves[5]!, 5);
  const { m_iQueryEditorParams: grid } = editor as unknown as {
    m_iQueryEditorParams: { stAutoExpandCol: string; gCm: object[] };
  };
  // The column that is to expand is named by ID, so the grid must have a column with that very ID.
  expect(grid.gCm[1]).toMatchObject({ dataIndex: "Title", id: grid.stAutoExpandCol });
});

it("to-dos with an unknown cause and removed to-dos have no text", async () => {
  const todo = (id: number, cause: number) =>
    `[Content\\000${id}]\nID:QWORD=${id}\nType:DWORD=66064\n[Content\\000${id}\\Content]\nCaused By:DWORD=${cause}`;
  // Cause 3 has a text, while 5 and 0 are unknown. ID 4 isn't in the list and takes the place of a
  // removed to-do.
  answers = { RetriveList: `${todo(1, 3)}\n${todo(2, 5)}\n${todo(3, 0)}` };
  await models().GetTodoMgr().RetriveList({});
  expect(["1", "2", "3", "4"].map(todoTypes[66064].text)).toEqual(["A  PE process is rejected", "", "", ""]);
  expect(messageTextGetters["PE/Emp/Diz"]("5")).toBe("I just replied to you in discussion forums of ");
});
