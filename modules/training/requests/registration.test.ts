/*
 * Tests the registration request from the form down to the saved tree, with a practice server
 * behind it. openBlankForm gives most tests a new form with a first page of lessons; they make a
 * choice, wait with whenLoaded and compare the fields that depend on it. Requests that were saved
 * before are opened from text, and their saved texts must stay as they are. Failing and late
 * responses are produced by refusing calls on the server or by delaying a manager's method. The
 * model is also tested without a form, through the names that third-party code uses.
 */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import { models } from "../../../src/app/models.ts";
import type { Field, Picker, PrecursorQuery } from "../../../src/workflow/forms/field.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CTrnModelMgr } from "../model-mgr.ts";
import { createStartUpTables } from "../start-tables.ts";
import { CWftCourseRegister, lessonRegistrationRequestType } from "./registration.ts";

let practice: Practice;
let managers: CTrnModelMgr;
// startPractice must run first, since the manager is read from the models afterwards. Loading the
// lists already calls the server, so call counts in the tests are always relative or start from an
// emptied list.
beforeEach(async () => {
  practice = await startPractice(1);
  managers = models().mdlTrnMgr!;
  await managers.BatchRetriveList();
});

/**
 * These strings must match the server's own notation, method and path, because they are added to
 * refusedCalls and compared with calls.
 */
const getLesson = "POST /KVB/DAPI/HR/TRN/SVO/Lesson/Get";
const getUser = "POST /KVB/LCore/User/Get";
/**
 * In both lists the first column is the one the user chooses and the rest are filled in from it.
 * The tests rely on this when they cut off the first text.
 */
const lessonDetails = ["LessonID", "!HostDpt", "!HostLocation"];
const employeeDetails = ["Employee", "!Branch", "!Dpt", "!Manager", "!Site", "!Telephone"];

/**
 * The lessons have to be loaded here, because the tests take their values from choices. whenLoaded
 * uses isReadyToSave for waiting, and its result matters only in the tests that check it.
 */
async function openBlankForm() {
  const type = tryForms(practice, lessonRegistrationRequestType, CWftCourseRegister);
  const form = await type.open(type.exportColumns(), { isBlank: true });
  const info = form.fields["Register Info"] as unknown as Record<string, Field<unknown>>;
  const lesson = info.LessonID as unknown as Picker<object>;
  await lesson.loadMore();
  const textsOf = (names: string[]) => names.map((name) => info[name]!.text);
  return { type, form, info, lesson, textsOf, whenLoaded: () => form.isReadyToSave() };
}

it('a new request is for the current user; choosing a lesson fills in its department and city, "<None>" clears them', async () => {
  const { form, lesson, textsOf, whenLoaded } = await openBlankForm();
  expect(textsOf(employeeDetails)).toEqual(["林悦", "恒远精密", "销售部", "陈悦", "苏州", "13800000001"]);
  expect([lesson.choices.length, lesson.hasMore]).toEqual([30, true]);
  // The name is followed by the id in brackets, with a hyphen after every four digits.
  expect(lesson.choices[0]!.text).toMatch(/^\S+ \[7274-1519-/);
  const first = lesson.choices[0]!.value as string;
  lesson.input(first);
  await whenLoaded();
  const [, host, place] = textsOf(lessonDetails);
  // Department and city depend on the practice data, so only their form is checked: a path below
  // the company, and one of three cities.
  expect([host, place]).toEqual([expect.stringMatching(/^恒远精密\\/), expect.stringMatching(/上海|苏州|深圳/)]);
  const sent = lines(form.toTree().ObtainSubkey("Register Info"));
  expect(sent).toEqual(expect.arrayContaining([`LessonID:QWORD=${first}`, `!HostLocation:STRING=${place}`]));

  // "0" is the value of "<None>". There is nothing to load for it, so both details have to be
  // cleared without a call to the server.
  const callCount = practice.server.calls.length;
  lesson.input("0");
  await whenLoaded();
  expect([practice.server.calls.length, textsOf(lessonDetails)]).toEqual([callCount, ["〈None〉", "", ""]]);
});

// The columns are the end of the title, whether the start-up request fails, and the expected
// number of requests. If it fails, the refused request and its repetition make 2; otherwise the
// one response is used again.
it.each([
  ["come from the start-up request", false, 1],
  ["are loaded again if the start-up request has failed", true, 2],
])("names of courses %s", async (_, hasFailed, count) => {
  const call = "GET /KVB/DAPI/HR/TRN/BatchRetriveList";
  const { server } = practice;
  // Removes the request that beforeEach made, so that only those of this test are counted.
  server.calls.length = 0;
  if (hasFailed) server.refusedCalls.add(call);
  const start = createStartUpTables();
  await start.BatchRetriveList();
  // From here on the server answers again. Otherwise the repeated request would be refused too and
  // the lessons would have no names.
  server.refusedCalls.clear();
  // The manager from beforeEach has its lists already, so a new one is needed that knows only the
  // start-up response.
  models().mdlTrnMgr = new CTrnModelMgr().reuseStartupResponse(start);
  const { lesson } = await openBlankForm();
  // A lesson takes its name from its course, so missing course names would show as invalid in the
  // list of lessons.
  expect(lesson.choices[0]!.text).not.toContain("Invalid");
  expect(server.calls.filter((one) => one === call)).toHaveLength(count);
});

it("if a lesson or an employee can't be loaded, the previous choice and its details are restored", async () => {
  const { info, lesson, textsOf, whenLoaded } = await openBlankForm();
  const [first, second] = lesson.choices.map(({ value }) => value as string);
  lesson.input(first!);
  await whenLoaded();
  // Taken when the first lesson and the current user are complete, because a failed choice must
  // restore the details as well as the choice.
  const before = [...textsOf(lessonDetails), ...textsOf(employeeDetails)];
  practice.server.refusedCalls.add(getLesson).add(getUser);
  lesson.input(second!);
  info.Employee!.input(5);
  await whenLoaded();
  expect([...textsOf(lessonDetails), ...textsOf(employeeDetails)]).toEqual(before);
  // The lesson and the employee fail independently, and each failure is reported once.
  expect(practice.boxTexts).toHaveLength(2);
});

// For the first employee there is no previous choice to restore. The form keeps the user and their
// name, and leaves the details that need the record empty.
it("a new request is for the current user even if their record can't be loaded", async () => {
  practice.server.refusedCalls.add(getUser);
  const { textsOf } = await openBlankForm();
  expect(textsOf(employeeDetails)).toEqual(["林悦", "", "", "", "", ""]);
});

/** Delays the calls of a method. Each returned function lets one of them continue. */
function delayCalls<T extends object, K extends keyof T>(manager: T, name: K): ((index: number) => void)[] {
  // Filled as the calls come in, so the index of a function is the number of its call, counted
  // from 0.
  const gates: (() => void)[] = [];
  // Keeps the original method; after the replacement below, manager[name] would be the delayed
  // one.
  const ask = manager[name] as (...args: unknown[]) => Promise<unknown>;
  const delayed = async (...args: unknown[]) => {
    await new Promise<void>((resolve) => gates.push(resolve));
    // The original runs only when its gate is opened, so the request itself is delayed and not
    // just its response. apply keeps this for methods that need it.
    return ask.apply(manager, args);
  };
  Object.assign(manager, { [name]: delayed });
  // The gates take no argument, so the number that callers pass has no effect.
  return gates as never;
}

it("late responses for an earlier choice don't change the details of the latest one", async () => {
  const { info, lesson, textsOf, whenLoaded } = await openBlankForm();
  const [first, second] = lesson.choices.map(({ value }) => value as string);
  // Delayed after the form has opened. If this came earlier, opening would wait for a gate that
  // nobody opens, and the indexes would be shifted.
  const lessonAnswers = delayCalls(managers.GetLessonMgr(), "read");
  const userAnswers = delayCalls(models().GetUserMgr(), "loadUser");
  lesson.input(first!);
  info.Employee!.input(5);
  // Checked before any gate is open: the old details disappear with the choice itself and not only
  // when the response comes.
  expect([textsOf(lessonDetails).slice(1), textsOf(employeeDetails).slice(1)]).toEqual([
    Array(2).fill(""),
    Array(5).fill(""),
  ]);
  lesson.input(second!);
  info.Employee!.input(12);
  // Opens the gate of the second choice before that of the first, so the outdated response is the
  // last to arrive.
  for (const answers of [lessonAnswers, userAnswers]) {
    answers[1]!(0);
    answers[0]!(0);
  }
  await whenLoaded();
  // whenLoaded needs to wait only for the latest choice. The short pause makes sure that an
  // outdated response would have been seen.
  await new Promise((resolve) => setTimeout(resolve, 20));
  // The expected department is taken from the second lesson's own record, which also shows that
  // the response was not that of the first.
  const { stDepartment } = managers.GetLessonMgr().find(second!)!;
  expect(textsOf(lessonDetails)[1]).toBe(models().GetUserMgr().GetGroupNameById(stDepartment));
  // The city only has to be a text here; the name, department, manager and number identify
  // employee 12 well enough.
  expect(textsOf(employeeDetails)).toEqual(["林浩", "恒远精密", "研发部", "赵悦", expect.any(String), "13800000012"]);
});

it("choosing another employee clears the precursor; an employee without a phone number has none in the form", async () => {
  const { info, textsOf, whenLoaded } = await openBlankForm();
  const precursor = info.Precursor as unknown as Picker<PrecursorQuery>;
  await precursor.loadMore();
  expect(precursor.choices).toHaveLength(1);
  // Chooses a request of the current user, which would be wrong for anybody else.
  precursor.preset(precursor.choices[0]!.value as string);
  const users = models().GetUserMgr();
  // The method is kept without its manager and called as a plain function, so it must not depend
  // on this.
  const ask = users.loadUser;
  users.loadUser = async (id) => {
    const result = await ask(id);
    // All three contact values are emptied, so that the telephone can't be taken from another one
    // of them. A failed result has no value to change and is passed on as it is.
    if (result.bOk) Object.assign(result.value.iBasic.iContact, { stMobile: "", stTel: "", stExt: "" });
    return result;
  };
  info.Employee!.input(5);
  await whenLoaded();
  // After the change the precursor is empty but can be chosen again, and its query is for employee
  // 5, who has no earlier requests in the practice data.
  expect([precursor.readOnly, precursor.text, precursor.query.nTarget]).toEqual([false, "〈None〉", 5]);
  await precursor.loadMore();
  expect([precursor.choices, textsOf(["!Telephone"])]).toEqual([[], [""]]);
});

/**
 * Has the saved texts under their former column names and no columns for the paying department and
 * the cost center. All texts end in "then", so a text loaded from the server is easy to tell
 * apart.
 */
const legacyRequest = `[Register Info]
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

it("a registration from an earlier version shows its saved texts; columns that the scheme lacks aren't saved", async () => {
  const type = tryForms(practice, lessonRegistrationRequestType, CWftCourseRegister);
  // Opening the request is what is tested, so calls made before it are left out below.
  const callCount = practice.server.calls.length;
  const form = await type.open(legacyRequest);
  const { model } = type;
  const read = () => [
    ...[model.GetEmployeeTxt(), model.GetBranchTxt(), model.GetDptTxt(), model.GetManager(), model.GetSite()],
    ...[model.GetTel(), model.GetHostDpt(), model.GetHostLocation()],
  ];
  // In the order in which read asks for them, so that a text under a wrong name is noticed.
  const then = ["Name", "Branch", "Department", "Manager", "Site", "Telephone", "Host", "Place"].map(
    (one) => `${one} then`,
  );
  // Reading the employee again would replace the saved details with today's, so there must be no
  // such call.
  expect([read(), practice.server.calls.slice(callCount).includes(getUser)]).toEqual([then, false]);
  const sent = form.toTree().ObtainSubkey("Register Info");
  // Saving moves the texts to the current column names; the former ones are only read.
  expect(["!Branch", "!HostDpt", "!Telephone"].map((name) => sent.ReadString("", name))).toEqual([
    ...["Branch then", "Host then", "Telephone then"],
  ]);
  // Opening and saving must not add columns to a request that was made without them.
  expect(["Pay Department", "!Pay Department", "Cost Center"].some((name) => sent.IsValueExist("", name))).toBe(false);
  // The short name stTel has to work here too, and the employee's id comes as a number, not as
  // text.
  expect(model._ReadProperty("iRegisterInfo", "stTel")).toBe("Telephone then");
  expect(model._ReadProperty("iRegisterInfo", "nEmployee")).toBe(5);
});

it("a draft that is opened and saved without edits keeps its values", async () => {
  // No column is missing, and the texts differ from the practice data. If opening the draft loaded
  // any detail again, the saved lines would be different.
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
  const form = await tryForms(practice, lessonRegistrationRequestType, CWftCourseRegister).open(stored.toIni());
  expect(lines(form.toTree())).toEqual(lines(stored));
});

it("a saved lesson shows its name, also after it was restored because another one couldn't be loaded", async () => {
  const { lesson } = await openBlankForm();
  const [stored, other] = lesson.choices;
  // Runs a different query on the lesson list first, so the form can't just depend on the page
  // that the picker loaded.
  await managers.GetLessonMgr().RetriveList({ nStatus: 1 });
  const type = tryForms(practice, lessonRegistrationRequestType, CWftCourseRegister);
  // The request has the id alone, so at first there is no name to show.
  const form = await type.open(`[Register Info]\nLessonID:QWORD=${stored!.value}`);
  const { LessonID } = form.fields["Register Info"] as unknown as Record<string, Field<unknown>>;
  await form.isReadyToSave();
  expect(LessonID!.text).toBe(stored!.text);
  practice.server.refusedCalls.add(getLesson);
  LessonID!.input(other!.value);
  // the chosen lesson can't be loaded and the stored one is restored, so this submission must fail
  expect(await form.isReadyToSave()).toBe(false);
  // Once the stored lesson is back, its name may still be loading, so the form is waited for again
  // before the text is read.
  await form.isReadyToSave();
  expect(LessonID!.text).toBe(stored!.text);
});

it("third-party code writes a registration's values by name", () => {
  const empty = new CWftCourseRegister();
  // A model without data gives 0 for numbers and "" for texts. Lesson ids are texts, since their
  // 18 digits are more than a number can hold exactly.
  expect([empty.GetEmployee(), empty.GetLessonID(), empty.GetCostCenter(), empty.GetHostDpt()]).toEqual([0, "", 0, ""]);
  // legacyRequest ends inside its only section, so the added lines become columns of it. They are
  // needed because values for missing columns are not saved.
  const model = new CWftCourseRegister(tree(`${legacyRequest}\nPay Department:STRING=\nCost Center:DWORD=0`));
  const values = {
    ...{ stPrecursor: "0", nEmployee: 5, stEmployee: "E", stLessonID: "727415193600000077", stReason: "R" },
    ...{ stPayDepartment: "11", stPayDepartmentSRV: "P", nCostCenter: 2, stCostCenter: "C" },
    ...{ stBranch: "b", stDpt: "d", stTel: "t", stSite: "s", stManager: "m", stHostDpt: "h", stHostLocation: "l" },
  };
  model.ResetRegisterInfo(values);
  // Every value must be readable under the name it was written with, including short ones such as
  // stTel and stDpt.
  expect(Object.fromEntries(Object.keys(values).map((name) => [name, model.iRegisterInfo[name]]))).toEqual(values);
  const form = new CConfig();
  model.ExportRegisterInfo(form);
  // Compared as a list, so the order matters too: the lesson and its details come before the
  // employee, although values has them in another order.
  expect(lines(form.ObtainSubkey("Register Info"))).toEqual([
    ...["Precursor:QWORD=0", "LessonID:QWORD=727415193600000077", "!HostDpt:STRING=h", "!HostLocation:STRING=l"],
    ...["Employee:DWORD=5", "!Employee:STRING=E", "!Branch:STRING=b", "!Dpt:STRING=d", "!Manager:STRING=m"],
    ...["!Site:STRING=s", "!Telephone:STRING=t", "Pay Department:STRING=11", "!Pay Department:STRING=P"],
    ...["Cost Center:DWORD=2", "!Cost Center:STRING=C", "Reason:STRING=R"],
  ]);
});
