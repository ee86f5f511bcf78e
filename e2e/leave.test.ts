import type { Page } from "playwright-core";
import { expect, it } from "vitest";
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

it("a leave is asked for, its type is approved, HR takes off an hour, and the balance sinks by the rest", async () => {
  const employee = await open("employee");
  await employee.click("#idListRequestAndApproval");
  await tapBar(employee, "New Request");
  await employee.click("#idEditWorkFlowScheme");
  await employee.click(".pick-page >> text=请假");
  await pick(employee, "Leave Info_Vacation Type", "年假");
  await pickDay(employee, "Leave Info_Begin Day", "2024-03-05");
  await pickDay(employee, "Leave Info_End Day", "2024-03-05");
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
  const balance = phones.server.company.people.get(1)!.ext.ObtainSubkey("#user.hr.vacation.\\1");
  expect([balance.ReadDWord("", "_Used Minutes"), balance.ReadDWord("", "_Remaining Minutes")]).toEqual([420, 1980]);

  await employee.click(".record >> text=请假");
  await employee.waitForSelector(field("HR Confirm_Adj. Mintues"));
  expect(await employee.locator(field("_HRConfirm_LeaveDuration")).innerText()).toContain("7 hours");
  expect(phones.complaints()).toEqual([]);
});
