/*
 * Runs the registration form against a practice server and checks what it shows, what it asks the
 * server for and what it writes. Most tests open a blank form through begin, choose a training or
 * an employee, wait until the form has settled and then compare the texts of the dependent fields.
 * Others open stored requests, where the saved texts must win over fresh data. Refused calls and
 * held answers stand for a server that fails or is slow. The last test uses the model alone,
 * without a form.
 */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import { models } from "../../../src/app/models.ts";
import type { Field, Picker, PrecursorQuery } from "../../../src/workflow/forms/field.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CTrnModelMgr } from "../model-mgr.ts";
import { makeStart } from "../start.ts";
import { CWftCourseRegister, registration } from "./register.ts";

let practice: Practice;
let trainings: CTrnModelMgr;
// The practice has to exist before its manager can be taken. The lists are loaded here, so the
// server has already seen calls when a test begins; tests that count calls start from a length of
// their own or empty the list first.
beforeEach(async () => {
  practice = await startPractice(1);
  trainings = models().mdlTrnMgr!;
  await trainings.BatchRetriveList();
});

/**
 * Method and path, written as the server notes them in calls and expects them in refused.
 */
const getLesson = "POST /KVB/DAPI/HR/TRN/SVO/Lesson/Get";
const getUser = "POST /KVB/LCore/User/Get";
/**
 * The choice comes first and the fields filled in from it follow, so slice(1) gives just the
 * dependent ones.
 */
const ofLesson = ["LessonID", "!HostDpt", "!HostLocation"];
const ofEmployee = ["Employee", "!Branch", "!Dpt", "!Manager", "!Site", "!Telephone"];

/**
 * Opens a blank form with all columns of the type and loads the first page of trainings, because
 * the tests pick from choices. settled waits for running loads by asking whether the form could be
 * saved.
 */
async function begin() {
  const type = tryForms(practice, registration, CWftCourseRegister);
  const form = await type.open(type.columns(), { isBlank: true });
  const info = form.fields["Register Info"] as unknown as Record<string, Field<unknown>>;
  const training = info.LessonID as unknown as Picker<object>;
  await training.loadMore();
  const facts = (names: string[]) => names.map((name) => info[name]!.text);
  return { type, form, info, training, facts, settled: () => form.isReadyToSave() };
}

it("a new request is about its reader; a training brings its host and its place, none takes them away", async () => {
  const { form, training, facts, settled } = await begin();
  expect(facts(ofEmployee)).toEqual(["林悦", "恒远精密", "销售部", "陈悦", "苏州", "13800000001"]);
  expect([training.choices.length, training.hasMore]).toEqual([30, true]);
  // A choice shows its name and then its id in groups of four digits, so 727415193600000077 begins
  // with 7274-1519.
  expect(training.choices[0]!.text).toMatch(/^\S+ \[7274-1519-/);
  const first = training.choices[0]!.value as string;
  training.input(first);
  await settled();
  const [, host, place] = facts(ofLesson);
  expect([host, place]).toEqual([expect.stringMatching(/^恒远精密\\/), expect.stringMatching(/上海|苏州|深圳/)]);
  // The place is also written as text, next to the id, so a stored request can show it later
  // without asking again.
  const sent = lines(form.export().ObtainSubkey("Register Info"));
  expect(sent).toEqual(expect.arrayContaining([`LessonID:QWORD=${first}`, `!HostLocation:STRING=${place}`]));

  // "0" means no training. Choosing it must empty host and place by itself, so the number of calls
  // stays the same.
  const asked = practice.server.calls.length;
  training.input("0");
  await settled();
  expect([practice.server.calls.length, facts(ofLesson)]).toEqual([asked, ["〈None〉", "", ""]]);
});

// Each row has the end of the title, whether the first call is refused, and how many calls are
// expected in total. A refused call is counted too: one that failed and one that worked make 2.
it.each([
  ["are those that the start has loaded", false, 1],
  ["that the start could not load are asked for again", true, 2],
])("names of courses %s", async (_, hasFailed, count) => {
  const call = "GET /KVB/DAPI/HR/TRN/BatchRetriveList";
  const { server } = practice;
  // The setup has already made this call once, which would spoil the count.
  server.calls.length = 0;
  if (hasFailed) server.refused.add(call);
  const start = makeStart();
  await start.BatchRetriveList();
  // The refusal must end before the form opens, or the second attempt would fail as well.
  server.refused.clear();
  // Takes the place of the manager from the setup, whose lists are already loaded and would hide
  // whether the answer of the start is used.
  models().mdlTrnMgr = new CTrnModelMgr().reuseStartupResponse(start);
  const { training } = await begin();
  expect(training.choices[0]!.text).not.toContain("Invalid");
  expect(server.calls.filter((one) => one === call)).toHaveLength(count);
});

it("a training or an employee that cannot be loaded gives way to the choice before, with its own facts", async () => {
  const { info, training, facts, settled } = await begin();
  const [first, second] = training.choices.map(({ value }) => value as string);
  training.input(first!);
  await settled();
  const before = [...facts(ofLesson), ...facts(ofEmployee)];
  // Refused only now, after the first training and the reader have been loaded, so there is a
  // complete earlier state to go back to.
  practice.server.refused.add(getLesson).add(getUser);
  training.input(second!);
  info.Employee!.input(5);
  await settled();
  expect([...facts(ofLesson), ...facts(ofEmployee)]).toEqual(before);
  // One message for the training and one for the employee.
  expect(practice.boxes).toHaveLength(2);
});

// There is no earlier choice to go back to here. The name is known without the record, while the
// other five facts stay empty.
it("the reader stays on a new request when their record cannot be loaded", async () => {
  practice.server.refused.add(getUser);
  const { facts } = await begin();
  expect(facts(ofEmployee)).toEqual(["林悦", "", "", "", "", ""]);
});

/** Answers of the calls come when they are let through, in any order. */
function hold<T extends object, K extends keyof T>(manager: T, name: K): ((index: number) => void)[] {
  // One entry per call, in the order of the calls: gates[0] lets the first one go on, gates[1] the
  // second.
  const gates: (() => void)[] = [];
  // Has to be read before the method is replaced below, or held would call itself without end.
  const ask = manager[name] as (...args: unknown[]) => Promise<unknown>;
  const held = async (...args: unknown[]) => {
    await new Promise<void>((resolve) => gates.push(resolve));
    // The real request is sent only after the gate opens, and with its manager as this.
    return ask.apply(manager, args);
  };
  Object.assign(manager, { [name]: held });
  return gates as never;
}

it("late answers never stand beside a newer choice", async () => {
  const { info, training, facts, settled } = await begin();
  const [first, second] = training.choices.map(({ value }) => value as string);
  // Both are held only after begin, so the loads of the opening form are through and index 0
  // belongs to the first choice made below.
  const lessonAnswers = hold(trainings.GetLessonMgr(), "read");
  const userAnswers = hold(models().GetUserMgr(), "GetUserById");
  training.input(first!);
  info.Employee!.input(5);
  // Nothing has been answered yet. The facts of the earlier choice must be gone at once, so that
  // they never appear beside the new one.
  expect([facts(ofLesson).slice(1), facts(ofEmployee).slice(1)]).toEqual([Array(2).fill(""), Array(5).fill("")]);
  training.input(second!);
  info.Employee!.input(12);
  // The newer choice is answered first and the older one last, which is the order in which an old
  // answer could overwrite new facts.
  for (const answers of [lessonAnswers, userAnswers]) {
    answers[1]!(0);
    answers[0]!(0);
  }
  await settled();
  // Leaves the older answer time to arrive and do harm, if it could, before the facts are read.
  await new Promise((resolve) => setTimeout(resolve, 20));
  // The host is worked out from the second training itself, so the test doesn't depend on the
  // names in the practice data.
  const { stDepartment } = trainings.GetLessonMgr().GetEntityById(second!)!;
  expect(facts(ofLesson)[1]).toBe(models().GetUserMgr().GetGroupNameById(stDepartment));
  expect(facts(ofEmployee)).toEqual(["林浩", "恒远精密", "研发部", "赵悦", expect.any(String), "13800000012"]);
});

it("another employee's earlier registrations begin anew, and somebody without a number has none here", async () => {
  const { info, facts, settled } = await begin();
  const precursor = info.Precursor as unknown as Picker<PrecursorQuery>;
  await precursor.loadMore();
  expect(precursor.choices).toHaveLength(1);
  // Sets an earlier registration of the reader, so that there is something to lose when the
  // employee changes.
  precursor.preset(precursor.choices[0]!.value as string);
  const users = models().GetUserMgr();
  // ask is called below without its manager, which works only as long as GetUserById doesn't use
  // this.
  const ask = users.GetUserById;
  users.GetUserById = async (id) => {
    const answer = await ask(id);
    // Takes all three numbers away, since any one that is left could be shown as the telephone.
    if (answer.bOk) Object.assign(answer.value.iBasic.iContact, { stMobile: "", stTel: "", stExt: "" });
    return answer;
  };
  info.Employee!.input(5);
  await settled();
  // The field can still be used, its choice is gone, and it now looks for requests of employee 5.
  // The next load finds none for them.
  expect([precursor.readOnly, precursor.text, precursor.query.nTarget]).toEqual([false, "〈None〉", 5]);
  await precursor.loadMore();
  expect([precursor.choices, facts(["!Telephone"])]).toEqual([[], [""]]);
});

/**
 * The texts are under the names that older requests use, and Pay Department and Cost Center are
 * missing. "then" marks each text as saved, as no name in the practice data looks like that.
 */
const older = `[Register Info]
  Precursor:QWORD=0
  Employee:DWORD=5
  LessonID:QWORD=727415193600000077
  Reason:STRING=r
  ~~Register Info_EmployeeSaveRawValue:STRING=Name then
  ~~UserBranchSaveRawValue:STRING=Branch then
  ~~UserDptSaveRawValue:STRING=Department then
  ~~ManagerSaveRawValue:STRING=Manager then
  ~~SiteSaveRawValue:STRING=Site then
  ~~TelephoneSaveRawValue:STRING=Telephone then
  ~~HostDepartmentSaveRawValue:STRING=Host then
  ~~HostLocationSaveRawValue:STRING=Place then`;

it("a stored registration shows what was saved then; columns that the scheme lacks are not written", async () => {
  const type = tryForms(practice, registration, CWftCourseRegister);
  // Only calls made after this point count, because the setup and the type have already made some.
  const asked = practice.server.calls.length;
  const form = await type.open(older);
  const { model } = type;
  const read = () => [
    ...[model.GetEmployeeTxt(), model.GetBranchTxt(), model.GetDptTxt(), model.GetManager(), model.GetSite()],
    ...[model.GetTel(), model.GetHostDpt(), model.GetHostLocation()],
  ];
  const then = ["Name", "Branch", "Department", "Manager", "Site", "Telephone", "Host", "Place"].map(
    (one) => `${one} then`,
  );
  // The saved texts are shown and the employee's record is not asked for, so a later move to
  // another department doesn't change an old request.
  expect([read(), practice.server.calls.slice(asked).includes(getUser)]).toEqual([then, false]);
  // The texts were read under their old names but are written under the present ones.
  const sent = form.export().ObtainSubkey("Register Info");
  expect(["!Branch", "!HostDpt", "!Telephone"].map((name) => sent.ReadString("", name))).toEqual([
    ...["Branch then", "Host then", "Telephone then"],
  ]);
  // Both fields are required in a new request, yet a stored one without these columns must not get
  // them by being saved.
  expect(["Pay Department", "!Pay Department", "Cost Center"].some((name) => sent.IsValueExist("", name))).toBe(false);
  expect(model._ReadProperty("iRegisterInfo", "stTel")).toBe("Telephone then");
  expect(model._ReadProperty("iRegisterInfo", "nEmployee")).toBe(5);
});

it("a draft that is only opened again sends what it sent before", async () => {
  // Has every column of the section, each with a text that the server would not give. Any fact
  // that is filled in again on opening would differ from it.
  const stored = tree(`[Register Info]
    Precursor:QWORD=727415193600000001
    LessonID:QWORD=727415193600000077
    !HostDpt:STRING=Host then
    !HostLocation:STRING=Place then
    Employee:DWORD=5
    !Employee:STRING=Name then
    !Branch:STRING=Branch then
    !Dpt:STRING=Department then
    !Manager:STRING=Manager then
    !Site:STRING=Site then
    !Telephone:STRING=Telephone then
    Pay Department:STRING=11
    !Pay Department:STRING=Payer then
    Cost Center:DWORD=2
    !Cost Center:STRING=Center then
    Reason:STRING=r`);
  const form = await tryForms(practice, registration, CWftCourseRegister).open(stored.SaveIni());
  expect(lines(form.export())).toEqual(lines(stored));
});

it("a stored training shows its name, also when it comes back because another one could not be loaded", async () => {
  const { training } = await begin();
  const [stored, other] = training.choices;
  // Loads the list by another query before the form opens, so the name doesn't rest on what the
  // picker has loaded.
  await trainings.GetLessonMgr().RetriveList({ nStatus: 1 });
  const type = tryForms(practice, registration, CWftCourseRegister);
  // Only the id is stored, without any text, so the form has to find the name itself.
  const form = await type.open(`[Register Info]\nLessonID:QWORD=${stored!.value}`);
  const { LessonID } = form.fields["Register Info"] as unknown as Record<string, Field<unknown>>;
  await form.isReadyToSave();
  expect(LessonID!.text).toBe(stored!.text);
  practice.server.refused.add(getLesson);
  LessonID!.input(other!.value);
  // who submits at once meant the other one
  expect(await form.isReadyToSave()).toBe(false);
  // The stored training is back by now, but its name is looked up separately; this second wait
  // lets it arrive.
  await form.isReadyToSave();
  expect(LessonID!.text).toBe(stored!.text);
});

it("other code fills a registration in by its own names", () => {
  const empty = new CWftCourseRegister();
  // Without a tree, numbers are 0 and texts are "". The lesson's id is a text as well, because
  // 727415193600000077 is beyond the integers that a number holds exactly.
  expect([empty.GetEmployee(), empty.GetLessonID(), empty.GetCostCenter(), empty.GetHostDpt()]).toEqual([0, "", 0, ""]);
  // The two lines are added to the last section, Register Info. Without these columns, the values
  // for them would not be written.
  const model = new CWftCourseRegister(tree(`${older}\nPay Department:STRING=\nCost Center:DWORD=0`));
  const given = {
    ...{ stPrecursor: "0", nEmployee: 5, stEmployee: "E", stLessonID: "727415193600000077", stReason: "R" },
    ...{ stPayDepartment: "11", stPayDepartmentSRV: "P", nCostCenter: 2, stCostCenter: "C" },
    ...{ stBranch: "b", stDpt: "d", stTel: "t", stSite: "s", stManager: "m", stHostDpt: "h", stHostLocation: "l" },
  };
  model.ResetRegisterInfo(given);
  expect(Object.fromEntries(Object.keys(given).map((name) => [name, model.iRegisterInfo[name]]))).toEqual(given);
  const form = new CConfig();
  model.ExportRegisterInfo(form);
  // The order counts here: it is that of the fields in the section, with the text of a choice
  // right after its id, whatever the order in given.
  expect(lines(form.ObtainSubkey("Register Info"))).toEqual([
    ...["Precursor:QWORD=0", "LessonID:QWORD=727415193600000077", "!HostDpt:STRING=h", "!HostLocation:STRING=l"],
    ...["Employee:DWORD=5", "!Employee:STRING=E", "!Branch:STRING=b", "!Dpt:STRING=d", "!Manager:STRING=m"],
    ...["!Site:STRING=s", "!Telephone:STRING=t", "Pay Department:STRING=11", "!Pay Department:STRING=P"],
    ...["Cost Center:DWORD=2", "!Cost Center:STRING=C", "Reason:STRING=R"],
  ]);
});
