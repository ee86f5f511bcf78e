import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { FormatUTCDate } from "../src/core/date-time.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const { open } = phones;

const field = (name: string) => `.request-view [data-field="${name}"]`;
const tapBar = (page: Page, text: string) => page.click(`.bottom-bar >> visible=true >> text="${text}"`);

async function pick(page: Page, name: string, text: string): Promise<void> {
  await page.click(field(name));
  await page.click(`.choice-sheet >> text="${text}"`);
}

async function pickDay(page: Page, name: string, day: string): Promise<void> {
  await page.click(field(name));
  for (const [column, part] of day.split("-").entries()) {
    await page.locator(".van-picker-column").nth(column).locator(`li >> text="${part}"`).dispatchEvent("click");
  }
  const chosen = page.locator(".van-picker-column__item--selected");
  await expect.poll(() => chosen.allInnerTexts()).toEqual(day.split("-"));
  await page.click(".van-picker__confirm");
  await page.waitForSelector(".van-picker", { state: "detached" });
}

async function begin(page: Page, scheme: string): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await tapBar(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  await page.click(`.pick-page >> text=${scheme}`);
}

/** A day in the journal on which people work. */
function workingDay(): string {
  const date = new Date(Date.now() - 86_400_000);
  const isFree = () => /Sat|Sun|Jan 01|May 0[1-3]|Oct 0[1-3]/.test(date.toDateString());
  while (isFree()) date.setDate(date.getDate() - 1);
  return FormatUTCDate(date);
}

async function approve(page: Page, fill: () => Promise<void>): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click("text=My Approvals");
  await page.click(".record >> text=请假");
  await fill();
  await page.click(".request-view .bottom-bar >> text=Approve");
  await page.click(".approve-page .result-0");
  await page.fill(".approve-page textarea", "ok");
  await page.click(".approve-page >> text=OK");
  await page.waitForSelector(".request-lists");
}

it("a leave is asked for, its type is approved, HR takes off an hour, and balance and journal show it", async () => {
  const employee = await open("employee");
  const day = workingDay();
  await begin(employee, "请假");
  await pick(employee, "Leave Info_Vacation Type", "年假");
  await pickDay(employee, "Leave Info_Begin Day", day);
  await pickDay(employee, "Leave Info_End Day", day);
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const manager = await open("manager");
  await approve(manager, () => pick(manager, "Vacation Approve_Binding Vacation Type", "Yes"));
  const clerk = await open("hr");
  await approve(clerk, async () => {
    const confirmed = clerk.locator(field("_HRConfirm_LeaveDuration"));
    const minutes = Number.parseFloat((await confirmed.innerText()).replace(/\D+/, ""));
    await clerk.fill(`${field("HR Confirm_Adj. Mintues")} input`, "-1");
    expect(await confirmed.innerText()).toContain(`${minutes - 1} hours`);
  });
  await employee.click(".record >> text=请假");
  await employee.waitForSelector(field("HR Confirm_Adj. Mintues"));
  expect(await employee.locator(field("_HRConfirm_LeaveDuration")).innerText()).toContain("7 hours");

  const later = await open("employee");
  await later.click("#idListAmItem");
  const states = later.locator(".journal .record", { hasText: day });
  await expect.poll(() => states.innerText()).toContain("Leave");
  await later.goBack();
  await later.click("#idMainNavWrap");
  await later.click(`text="Vac."`);
  const balance = later.locator(".record", { hasText: "年假" });
  await expect.poll(() => balance.innerText()).toContain("4 Days and 1 hours (33 hours total)");
  expect(phones.complaints()).toEqual([]);
});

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
])("a slow server leaves no wrong length behind: %s", async (scheme, type, chosen, days, length, expected) => {
  const page = await open("employee");
  const measured = page.locator(field(length));
  const count = { path: "/KVB/DAPI/HR/AM/SchdRule/Calc" };
  await begin(page, scheme);
  await pick(page, type, chosen);
  for (const day of days) await pickDay(page, day, "2024-03-01");
  await expect.poll(() => measured.innerText()).toContain(expected);

  // the answer for the Monday comes after that for the Friday
  phones.server.faults.add({ ...count, delay: 1500 });
  await pickDay(page, days.at(-1)!, "2024-03-04");
  const late = page.waitForResponse((response) => response.url().includes(count.path));
  await pickDay(page, days.at(-1)!, "2024-03-01");
  await late;
  expect(await measured.innerText()).toContain(expected);

  phones.server.faults.add({ ...count, silent: true, times: 20 });
  await pickDay(page, days.at(-1)!, "2024-03-04");
  const saving = page.waitForRequest((request) => /!Duration/.test(request.postData() ?? ""));
  await tapBar(page, "Save");
  expect((await saving).postData()).toMatch(/!Duration:STRING=0[,\r]/);
  await page.waitForSelector(".request-lists");
});
