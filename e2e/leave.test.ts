/*
 * Takes leave and overtime requests through their forms and checks the durations that the server
 * calculates for them. The first test follows one leave from the employee over the manager and HR
 * to the journal and the balance, and then corrects it with an adjustment, so each of its steps
 * needs the ones before. The other tests delay or break the calculation and check what the forms
 * show, save and accept. All tests share one server, whose requests and balance outlast a single
 * test.
 */
import { expect, it } from "vitest";
import { FormatUTCDate } from "../src/core/date-time.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pick, pickDay, pickTime, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

/** A recent working day, so that the journal shows it. */
function workingDay(): string {
  const date = new Date();
  // yesterday at noon: UTC has the same date
  date.setHours(-12, 0, 0, 0);
  // Tests the text of the date, such as "Sat Mar 02 2024", for weekends and a few holidays. If
  // yesterday was October 3, the loop goes back over October 1 to September 30 or, if that is on a
  // weekend, to the Friday before.
  const isFree = () => /Sat|Sun|Jan 01|May 0[1-3]|Oct 0[1-3]/.test(date.toDateString());
  while (isFree()) date.setDate(date.getDate() - 1);
  return FormatUTCDate(date);
}

/**
 * Opens a new page, so the balance comes from the server and not from a page that was open during
 * the change.
 */
async function expectBalance(remaining: string): Promise<void> {
  const page = await open("employee");
  const requests: string[] = [];
  await page.click("#idMainNavWrap");
  // Listens only from here on, so that requests from the start of the client don't count. Showing
  // the balance must load the user exactly once.
  page.on("request", (request) => requests.push(new URL(request.url()).pathname));
  await page.click(`text="Vac."`);
  const balance = page.locator(".record", { hasText: "年假" });
  await expect.poll(() => balance.innerText()).toContain(remaining);
  expect(requests.filter((path) => path === "/KVB/LCore/User/Get").length).toBe(1);
}

it("a leave is requested, approved, shortened by HR, shown in balance and journal, and corrected by an adjustment", async () => {
  // the employee has five days left, also if the test runs again
  const { sections } = phones.server.company.people.get(1)!;
  // A day has 8 hours here, so 2400 minutes are 40 hours or five days.
  sections.WriteDWord("#user.hr.vacation.\\1", "_Remaining Minutes", 2400);
  const employee = await open("employee");
  const day = workingDay();
  await begin(employee, "请假");
  await pick(employee, "Leave Info_Vacation Type", "年假");
  await pickDay(employee, "Leave Info_Begin Day", day);
  // This day is long before the chosen beginning, which brings up the error. Choosing the right
  // day has to remove it at once, as the count below is read without waiting.
  await pickDay(employee, "Leave Info_End Day", "2024-03-01");
  const reason = employee.locator(`${field("Leave Info_End Day")} .field-error`);
  expect(await reason.innerText()).toBe("The end can't be before the beginning");
  await pickDay(employee, "Leave Info_End Day", day);
  expect(await reason.count()).toBe(0);
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const manager = await open("manager");
  await approve(manager, "请假", () => pick(manager, "Vacation Approve_Binding Vacation Type", "Yes"));
  const clerk = await open("hr");
  await approve(clerk, "请假", async () => {
    const confirmed = clerk.locator(field("_HRConfirm_LeaveDuration"));
    // The duration arrives from the server later than the form. Without this wait the text could
    // lack a number, and the calculation below would use NaN.
    await expect.poll(() => confirmed.innerText()).toMatch(/\d/);
    // Removes the text before the first digit, and the parser then stops at the unit. The number
    // counts hours: for 8, the adjustment of -1 has to show "7 hours".
    const minutes = Number.parseFloat((await confirmed.innerText()).replace(/\D+/, ""));
    await clerk.fill(`${field("HR Confirm_Adj. Mintues")} input`, "-1");
    await expect.poll(() => confirmed.innerText()).toContain(`${minutes - 1} hours`);
  });
  await employee.click(".record >> text=请假");
  await employee.waitForSelector(field("HR Confirm_Adj. Mintues"));
  await expect.poll(() => employee.locator(field("_HRConfirm_LeaveDuration")).innerText()).toContain("7 hours");

  const later = await open("employee");
  await later.click("#idListAmItem");
  const states = later.locator(".journal .record", { hasText: day });
  await expect.poll(() => states.innerText()).toContain("Leave");
  // Of the 40 hours, 7 are taken: the full day of 8, less the hour that HR removed. The remaining
  // 33 are four days of 8 hours and one hour.
  await expectBalance("4 Days and 1 hours (33 hours total)");

  await later.goBack();
  await begin(later, "销假");
  // The adjustment refers to an earlier leave. Choosing it fills in the vacation type, and the
  // test waits for that before it enters the actual times.
  await later.click(field("Leave Info_Precursor"));
  await later.locator(".choice-sheet button").first().click();
  await expect.poll(() => later.locator(field("Vacation Info_Vacation Type")).innerText()).toContain("年假");
  for (const name of ["Actual_Begin Day", "Actual_End Day"]) await pickDay(later, name, day);
  await pickTime(later, "Actual_Begin Offset", "09:00");
  await pickTime(later, "Actual_End Offset", "17:00");
  // There are eight hours between 09:00 and 17:00, but one of them doesn't count as working time.
  await expect.poll(() => later.locator(field("Leave Info_Actual Dur.")).innerText()).toContain("7 hours");
  await later.fill(`${field("Vacation Info_Reason")} textarea`, "早回");
  await tapBar(later, "Submit");
  await later.waitForSelector(".request-lists");
  const again = await open("hr");
  await approve(again, "销假", async () => {
    const result = again.locator(field("AdjDurationsResult"));
    // The 7 actual hours are one less than the full day of 8. This hour is added to the 33.
    await expect.poll(() => result.innerText()).toContain("4 Days and 2 hours (34 hours total)");
  });
  await expectBalance("4 Days and 2 hours (34 hours total)");
  expect(phones.complaints()).toEqual([]);
});

// Each row has the form, its type field and choice, its day fields, the field of the duration, and
// the duration expected for 2024-03-01, a Friday. The leave has two day fields and the overtime
// one; the test changes the last of them.
it.each([
  [
    "请假",
    "Leave Info_Vacation Type",
    "年假",
    ["Leave Info_Begin Day", "Leave Info_End Day"],
    "_LeaveDuration",
    "1 Days",
  ],
  ["加班", "OT Info_OT Type", "Paid", ["OT Info_Date"], "_OTDuration", "15 hours"],
])(
  "%s: a late or missing response never leaves a wrong duration",
  async (scheme, type, chosen, days, duration, expected) => {
    const page = await open("employee");
    const shown = page.locator(field(duration));
    const count = { path: "/KVB/DAPI/HR/AM/SchdRule/Calc" };
    await begin(page, scheme);
    await pick(page, type, chosen);
    for (const day of days) await pickDay(page, day, "2024-03-01");
    await expect.poll(() => shown.innerText()).toContain(expected);

    // the response for the Monday arrives late
    phones.server.faults.add({ ...count, delayMs: 1500 });
    // Chooses the Monday and then the Friday again, so the delayed response belongs to a day that
    // is no longer chosen. The form must not show it.
    for (const day of ["2024-03-04", "2024-03-01"]) await pickDay(page, days.at(-1)!, day);
    await expect.poll(() => shown.innerText()).toContain(expected);

    // Repeats the fault often enough that further attempts of the page fail as well.
    phones.server.faults.add({ ...count, closesConnection: true, times: 20 });
    await pickDay(page, days.at(-1)!, "2024-03-04");
    // Starts waiting before the tap, because the request could otherwise be sent before anyone
    // listens.
    const saving = page.waitForRequest((request) => /!Duration/.test(request.postData() ?? ""));
    await tapBar(page, "Save");
    // The Monday's duration is unknown, so the draft must contain 0 and not the Friday's value.
    // The character after the 0 rules out values such as 0.5.
    expect((await saving).postData()).toMatch(/!Duration:STRING=0[,\r]/);
    await page.waitForSelector(".request-lists");
  },
);

it("overtime without a duration can't be submitted; the attempt loads the duration, and the next one succeeds", async () => {
  const page = await open("employee");
  const error = page.locator("text=The server hasn't calculated the duration yet");
  await begin(page, "加班");
  await pick(page, "OT Info_OT Type", "Paid");
  await pick(page, "OT Info_Present Type", "在家");
  await page.fill(`${field("OT Info_Reason")} textarea`, "盘点");
  // Has to be set before the day is picked, because that choice starts the calculation.
  phones.server.faults.add({ path: "/KVB/DAPI/HR/AM/SchdRule/Calc", status: 500 });
  await pickDay(page, "OT Info_Date", "2024-03-01");
  await tapBar(page, "Submit");
  await error.waitFor();
  await page.click('text="OK"');
  // No field was changed since the error, so the duration can only come from the attempt to
  // submit. The second attempt has to wait for it.
  await expect.poll(() => page.locator(field("_OTDuration")).innerText()).toContain("15 hours");
  await tapBar(page, "Submit");
  await page.waitForSelector(".request-lists");
});
