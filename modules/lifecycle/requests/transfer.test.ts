/** Transfers: the current state, the new manager, and the change on the effective day. */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { models } from "../../../src/app/models.ts";
import { type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { addPastPosition } from "../practice/people.ts";
import { CWftTransfer, transferRequestType } from "./transfer.ts";

let practice: Practice;
// Each test gets a new company, because the tests change it: they add a past position, refuse
// calls or carry out a transfer.
beforeEach(async () => {
  practice = await startPractice();
});
// This runs after a failed test too, so fake timers can't reach the next one.
afterEach(() => {
  vi.useRealTimers();
});

async function begin() {
  const { model, open, exportColumns } = tryForms(practice, transferRequestType, CWftTransfer);
  return { form: await open(exportColumns(), { isBlank: true }), ...model.fields };
}
const nameOf = (id: number) => models().GetUserMgr().GetUserNameById(id);

// The expected day is the later of the past position's end and 2021-03-01.
it.each([
  ["2020-05-01", "2021-03-01"],
  ["2022-05-01", "2022-05-01"],
])("if the previous position ended on %s, the appointment day is %s", async (EndDate, appointed) => {
  addPastPosition(practice.server.company.people.get(12)!, { EndDate });
  const { form, Employee } = await begin();
  Employee.UID.input(12);
  await form.isReadyToSave();
  expect([Employee["!AppointmentDay"].value, Employee["!bIsMgr"].value, Employee.Manager.value]).toEqual([
    appointed,
    true,
    nameOf(4),
  ]);
  // Choosing another employee must replace the details of the first one: 12 heads a department, 5
  // doesn't.
  Employee.UID.input(5);
  await form.isReadyToSave();
  expect([Employee["!AppointmentDay"].value, Employee["!bIsMgr"].value]).toEqual(["2021-03-01", false]);
});

it("if the department can't be loaded, the manager stays empty until the draft is opened again", async () => {
  const { form, Employee } = await begin();
  practice.server.refusedCalls.add("POST /KVB/LCore/Group/Get");
  Employee.UID.input(12);
  await form.isReadyToSave();
  expect([Employee.Department.value, Employee.Manager.value, practice.boxTexts.length]).toEqual(["研发部", "", 1]);
  practice.server.refusedCalls.clear();
  // This differs from what the rules would fill in. Opening the draft again must add the lacking
  // manager but keep this input.
  Employee["!bIsMgr"].input(false);
  const draft = tryForms(practice, transferRequestType, CWftTransfer);
  await draft.open(form.toTree().toIni());
  const { Manager, "!bIsMgr": isHead } = draft.model.fields.Employee;
  expect([Manager.value, isHead.value]).toEqual([nameOf(4), false]);
});

it('the new manager depends on the department, on "as manager" and on the employee', async () => {
  const { Employee, Transfer } = await begin();
  const { Department, "As Manager": asManager, "!Manager": manager } = Transfer;
  Department.input("12");
  expect(manager.value).toBe(nameOf(12));
  // a department's manager reports to the manager above
  Employee.UID.input(12);
  expect(manager.value).toBe(nameOf(4));
  Employee.UID.input(5);
  // As head of department "12", employee 5 can't report to themselves, so the manager above is
  // expected again.
  asManager.input(true);
  expect(manager.value).toBe(nameOf(4));
});

it.each([
  ["2024-03-01", 0],
  ["2024-09-01", 184],
])("a transfer on %s that is submitted on 2024-03-01 takes effect after %i days", async (day, days) => {
  const { form, Employee, Transfer } = await begin();
  Employee.UID.input(5);
  await form.isReadyToSave();
  Transfer.Department.input("12");
  Transfer.Site.input(3);
  Transfer["As Manager"].input(true);
  Transfer["Effective Day"].input(day);
  // The clock is replaced after the form has loaded but before the submission, so that the timer
  // for the effective day is a fake one. Month 2 is March.
  vi.useFakeTimers({ now: Date.UTC(2024, 2, 1) });
  transferRequestType.events!.OnAfterSubmit!(form as never);
  // changing the form later has no effect
  Transfer.Department.input("11");
  const users = models().GetUserMgr();
  const departmentAndManager = () => [users.GetUserEntityById(5)!.stDepartment, users.GetGroupManagerId("12")];
  if (days > 0) {
    const before = departmentAndManager();
    // 184 days are 15,897,600,000 ms, more than the 2,147,483,647 ms that one setTimeout can hold.
    // A single timer would fire too early and fail here.
    vi.advanceTimersByTime(days * 86_400_000 - 1);
    expect(departmentAndManager()).toEqual(before);
    vi.advanceTimersByTime(1);
  }
  // Department "12" was chosen at submission; the later input of "11" must not count. Employee 5
  // is now its manager.
  expect(departmentAndManager()).toEqual(["12", 5]);
  expect(users.GetUserEntityById(5)!.stBranch).toBe("1");
});
