/*
 * Checks the improvement plan form from opening to saving, against an in-process server set up
 * before each test. The helper `open` puts a stored tree into a fresh model and waits until the
 * form is ready; the tests then read the model's getters and compare the tree that would be sent.
 * Server and model are shared module variables, so a test must call `open` or assign `model`
 * before it reads anything from the model. The last test uses the model alone, without an opened
 * form.
 */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import type { InProcessServer } from "../../../server/for-tests/in-process.ts";
import { linesOf, parseTree } from "../../../server/for-tests/ini.ts";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import { models } from "../../../src/app/models.ts";
import type { FormContext } from "../../../src/workflow/forms/field.ts";
import { describeFields } from "../../../src/workflow/forms/field-descriptions.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { CWftPerformanceUpdate, improvementRequestType } from "./improvement.ts";

let server: InProcessServer;
let model: CWftPerformanceUpdate;
beforeEach(async () => {
  ({ server } = await startPractice(3));
});

async function open(form: CConfig, context: Partial<FormContext> = {}) {
  model = new CWftPerformanceUpdate();
  const opened = await openForm(improvementRequestType, model, form, { isBlank: context.isNew, ...context });
  // Details of the employee are looked up asynchronously, so assertions made before this wait
  // could still see empty texts.
  await opened.isReadyToSave();
  return opened;
}

/**
 * Reads the shared `model` at the time of the call, in the order name, position, department,
 * manager; the expected lists below rely on that order.
 */
const employeeDetails = () => [
  model.GetIndicteeTxt(),
  model.GetJobPositionTxt(),
  model.GetDptTxt(),
  model.GetManagerTxt(),
];

/**
 * The stored keys carry one more `~` than the `legacyNames` in the model: `~~UserDptSaveRawValue`
 * here is `~UserDptSaveRawValue` there.
 */
const legacyPlan = `[PIP]
  Precursor:QWORD=727415193600000001
  Indictee:DWORD=5
  Desc:STRING=d
  Solution:STRING=s
  Cut off Day:QWORD=1709596800000000
  ~~PIP_IndicteeSaveRawValue:STRING=Name then
  ~~UserDptSaveRawValue:STRING=Department then
  ~~JobPositionSaveRawValue:STRING=Position then
  ~~DptManagerSaveRawValue:STRING=Manager then`;

it("a plan of an earlier version shows its saved texts, and is saved under the current names", async () => {
  const opened = await open(parseTree(legacyPlan));
  const sent = opened.toTree().ObtainSubkey("PIP");
  // Employee 5 is selected, yet the saved texts must win over a new lookup, so that an old plan
  // keeps the department and manager it was written with.
  expect(employeeDetails()).toEqual(["Name then", "Position then", "Department then", "Manager then"]);
  expect([model.GetCutoffDay(), model.GetCutoffDayTxt()]).toEqual(["1709596800000000", "2024-03-05"]);
  // Same order as `employeeDetails`, because the two lists are compared position by position.
  const copies = ["!Indictee", "!JobPosition", "!Dpt", "!Manager"];
  expect(copies.map((name) => sent.ReadString("", name))).toEqual(employeeDetails());
  // QWORD values are read as strings: this Precursor is above 2^53, where a number would lose its
  // last digits.
  expect([sent.ReadQWord("", "Precursor"), sent.ReadDWord("", "Indictee")]).toEqual(["727415193600000001", 5]);
  const names = describeFields(opened).map(({ stName }) => stName);
  expect(names).toEqual(
    expect.arrayContaining(["!JobPositionSaveRawValue", "!DptSaveRawValue", "!DptManagerSaveRawValue"]),
  );
});

it("a draft that is opened and saved without changes stays the same", async () => {
  const stored = parseTree(`[PIP]
    Precursor:QWORD=727415193600000001
    Indictee:DWORD=5
    !Indictee:STRING=Name then
    !JobPosition:STRING=Position then
    !Dpt:STRING=Department then
    !Manager:STRING=Manager then
    Cut off Day:QWORD=1709596800000000
    Desc:STRING=d
    Solution:STRING=s`);
  // The input already uses the current names, so any line that opening adds, drops or converts
  // makes this fail.
  expect(linesOf((await open(stored)).toTree())).toEqual(linesOf(stored));
});

it("the form loads the job positions if they are missing", async () => {
  // Has to happen before `open`, since the request type takes its tables from the registered
  // models; the new manager starts without job positions.
  Object.assign(models(), { mdlHRCMNMgr: new CHRCMNModelMgr() });
  const opened = await open(parseTree(legacyPlan));
  model.fields.PIP.Indictee.input(12);
  await opened.isReadyToSave();
  expect(opened.toTree().ReadString("PIP", "!JobPosition")).toBe("部门经理 [M02]");
});

it("choosing another employee replaces department, manager and earlier plans; after a failure they are empty", async () => {
  const scheme = requestStoreOf(server.company).schemes.find(({ type }) => type === improvementRequestType.id)!;
  // One rejected plan for each of two employees, so that the count of choices below shows whether
  // the list is limited to the selected one.
  for (const Indictee of [5, 12]) {
    requestStoreOf(server.company).addSampleRequest({
      scheme,
      applicantId: 3,
      state: RequestState.rejected,
      daysAgo: 3,
      form: { PIP: { Indictee } },
    });
  }
  const opened = await open(parseTree(legacyPlan));
  const { Precursor, Indictee } = model.fields.PIP;
  Indictee.input(12);
  // Checked before waiting: the texts of employee 5 must vanish at once, not stay beside the new
  // name until the lookup ends.
  expect(employeeDetails().slice(1)).toEqual(["", "", ""]);
  expect([Precursor.value, Precursor.readOnly]).toEqual(["0", false]);
  await opened.isReadyToSave();
  expect(employeeDetails()).toEqual(["林浩", "部门经理 [M02]", "研发部", "赵悦"]);
  await Precursor.loadMore();
  // Leaves out the "0" choice; of the two sample plans just the one for employee 12 may remain.
  expect(Precursor.choices.filter(({ value }) => value !== "0").length).toBe(1);

  // From here the user lookup fails. Employee 7 stays selected, but the texts of employee 12 must
  // not be saved with that id.
  server.refusedCalls.add("POST /KVB/LCore/User/Get");
  Indictee.input(7);
  await opened.isReadyToSave();
  const sent = opened.toTree().ObtainSubkey("PIP");
  expect([
    sent.ReadDWord("", "Indictee"),
    ...["!JobPosition", "!Dpt", "!Manager"].map((one) => sent.ReadString("", one)),
  ]).toEqual([7, "", "", ""]);
});

it("third-party code reads and fills the plan by its fixed names", () => {
  model = new CWftPerformanceUpdate();
  expect([model.GetIndictee(), model.GetCutoffDay(), model.GetResult(), model.GetConclusion()]).toEqual([
    0,
    "0",
    0,
    "",
  ]);
  model.ResetPIP({ nIndictee: 5 });
  // With no cut off day passed, the getter gives "0", not an empty string.
  expect(model.GetCutoffDay()).toBe("0");
  model.Import(parseTree("[PIP]\nPrecursor:QWORD=0\nIndictee:DWORD=0\n[Results]\nResult:DWORD=0"));
  model.ResetPIP({ nIndictee: 5, stIndictee: "Somebody", stDesc: "d", stCutoffDay: "2024-03-05" });
  model.ResetResults({ nResult: 2, stConclusion: "c" });
  const sent = new CConfig();
  model.ExportPIP(sent);
  model.ExportResults(sent);
  expect([sent.ReadString("PIP", "!Indictee"), sent.ReadQWord("PIP", "Cut off Day")]).toEqual([
    "Somebody",
    "1709596800000000",
  ]);
  expect([sent.ReadDWord("Results", "Result"), model.GetConclusion()]).toEqual([2, "c"]);
  // Exports into the same tree again, so the blank date has to overwrite the day written before.
  // The getter's "0" for an unset day is not what gets exported.
  model.ResetPIP({});
  model.ExportPIP(sent);
  expect(sent.ReadQWord("PIP", "Cut off Day")).toBe("-62135596800000000");
});
