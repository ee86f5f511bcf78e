/*
 * Takes one person through employment in a single test: HR checks in Nova, a manager confirms and
 * transfers Nova, Nova resigns, and IT and HR finish the check-out. The stages share one test
 * server, and each needs what the one before has stored there, so their order is fixed. Users act
 * through browser pages, except for three approvals that are decided directly in the server's
 * request store. The number and password read at check-in are Nova's login later, and the last
 * check finds the stored person by the same number.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { CConfig } from "../src/core/config.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pickAll, pickFound, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

async function pickPerson(page: Page, name: string): Promise<void> {
  await page.click(field("Employee_UID"));
  await pickFound(page, name);
}

/**
 * Confirms the date that the picker opens with. The wait for its removal keeps it from covering
 * the next field to be tapped.
 */
async function pickToday(page: Page, name: string): Promise<void> {
  await page.click(field(name));
  await page.click(".van-picker__confirm");
  await page.waitForSelector(".van-picker", { state: "detached" });
}

const type = (page: Page, name: string, text: string) => page.fill(`${field(name)} :is(input, textarea)`, text);

/**
 * Waits for the list that follows the form, because `approveOnServer` reads the server's requests
 * at once, without waiting for one to arrive.
 */
async function submit(page: Page): Promise<void> {
  await tapBar(page, "Submit");
  await page.waitForSelector(".request-lists");
}

/** Approves the request that waits for this person, on the server. Only for steps whose form is empty. */
function approveOnServer(userId: number): void {
  const { company, events } = phones.server;
  const approver = { user: company.people.get(userId)!, push: events.push.bind(events) };
  // Takes the first request listed for this approver, so no other may come before the one meant.
  // If none is waiting, reading its id throws.
  const [request] = requestStoreOf(company).listRequests(approver.user, { nExportFor: 1 });
  requestStoreOf(company).decideRequest(approver, request!.id, { result: 0, comments: "", form: new CConfig() });
}

it("an employee is checked in, confirmed, transferred, resigns, and is checked out by IT and HR", async () => {
  const hr = await open("hr");
  await hr.click("#idMainNavWrap");
  await hr.click("text=周浩's probation period is about to expire");
  await hr.click(".message-box:has-text('Please login to the desktop version') >> text=OK");
  await hr.goBack();
  await begin(hr, "员工入职");
  await type(hr, "Recruitment_Name", "Nova");
  await pickAll(hr, {
    Recruitment_Branch: "恒远精密",
    Recruitment_Department: "销售部",
    Recruitment_Type: "全职",
    Recruitment_Site: "上海",
    "Job_Job Position": "销售代表 [S01]",
    Contract_Employer: "恒远精密",
  });
  await type(hr, "Contract_Number", "HT-1");
  await pickToday(hr, "Contract_Begin date");
  await type(hr, "Contract_Probation", "1");
  await tapBar(hr, "Submit");
  const box = hr.locator(".message-box");
  const number = /\d+/.exec(await box.innerText())![0];
  // The box hides the password until its button is tapped, so this check has to come before the
  // tap.
  expect(await box.innerText()).toContain("••••");
  await box.locator("button.secret").click();
  const password = await box.locator("strong.secret").innerText();
  await box.getByText("OK").click();
  // Once the box is closed, the password may remain neither in the page nor in its storage or
  // history state.
  const stored = await hr.evaluate(() => JSON.stringify([localStorage, sessionStorage, history.state]));
  expect((await hr.content()) + stored).not.toContain(password);

  const manager = await open("manager");
  await begin(manager, "试用期转正");
  await pickPerson(manager, "Nova");
  await pickToday(manager, "Employee_Effective Day");
  // The form fills this in after a person is picked. Polling holds back the submit until the
  // position from the check-in is shown.
  await expect.poll(() => manager.locator(field("_UserJobPosition")).innerText()).toContain("销售代表 [S01]");
  await submit(manager);
  approveOnServer(3);
  await manager.goBack();
  await begin(manager, "员工调动");
  await pickPerson(manager, "Nova");
  await pickAll(manager, {
    "Transfer_Job Position": "人事专员 [H01]",
    Transfer_Department: "恒远精密",
    Transfer_Site: "苏州",
  });
  await pickToday(manager, "Transfer_Effective Day");
  await submit(manager);
  approveOnServer(3);

  const { page: nova } = await phones.openPhone();
  await nova.fill("#idLoginUserName", number);
  await nova.fill("#idLoginPs", password);
  await nova.click("#idLoginBtn");
  await begin(nova, "辞职申请");
  await expect.poll(() => nova.locator(field("~DptManagerSaveRawValue")).innerText()).toContain("赵悦");
  await type(nova, "Employee_Reason", "The sea");
  await submit(nova);
  // After the transfer, Nova's request waits for user 4, not for user 3 as in the two approvals
  // before.
  approveOnServer(4);

  await hr.click("text=My Requests");
  await hr.click(".record >> text=离职手续");
  await expect.poll(() => hr.locator(field("Check Out_Type")).innerText()).toContain("Employee resigns");
  await type(hr, "Check Out_Contact", "138");
  await type(hr, "Check Out_Handover", "done");
  await submit(hr);
  const admin = await open("admin");
  await approve(admin, "离职手续", () => pickAll(admin, { IT_Device: "Done", IT_Account: "Done" }));
  const clerk = await open("hr");
  await approve(clerk, "离职手续", () =>
    pickAll(clerk, { "HR_Salary Settlement": "Done", "Exit Interview_Reason": "个人发展" }),
  );
  const person = [...phones.server.company.people.values()].find((one) => one.employeeNumber === number)!;
  expect([person.status, person.sections.ReadString("#user.hr.exitinfo.\\00", "Reason")]).toEqual([8, "个人发展"]);
  // on the login page, VerifySession fails as expected: there is no session
  expect(phones.complaints().filter((text) => !text.includes("VerifySession"))).toEqual([]);
});
