/*
 * Follows a vacancy through three linked requests: the requisition creates a posting, an interview
 * refers to the posting and its applicant, and a hire refers to the interview. Steps that matter
 * for the forms run in the browser pages of the manager, the employee and hr, while the other
 * approvals are made directly on the server to save time. The order is fixed, since each request
 * needs the approved one before it, and an approval finds its request only when it is that user's
 * turn.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { CConfig } from "../src/core/config.ts";
import { FormatBigId } from "../src/core/numbers.ts";
import { withPhones } from "./phones.ts";
import { field, pickAll, picked, pickFound, tapBar } from "./request-forms.ts";

/**
 * Has to run outside the test, because it registers the hooks that start the server and close the
 * pages.
 */
const phones = withPhones();
const { open } = phones;

async function openNewRequest(page: Page, scheme: string): Promise<void> {
  // Expects the main list to be showing, which is why the callers go back from the request lists
  // first.
  await page.click("#idListRequestAndApproval");
  await page.click("text=My Requests");
  await tapBar(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  await pickFound(page, scheme);
}

/**
 * The return to the lists is the sign that the server has taken the request, so the approvals on
 * the server may follow.
 */
async function submit(page: Page): Promise<void> {
  await tapBar(page, "Submit");
  await page.waitForSelector(".request-lists");
}

/** Approves the user's first waiting request directly on the server. */
function approveWithoutPage(id: number, form = new CConfig()): void {
  const { company, events } = phones.server;
  // `push` is passed on as a bare function and would lose its object without `bind`.
  const actor = { user: company.people.get(id)!, push: events.push.bind(events) };
  // Takes the first waiting request. If none waits for this user, the next line throws, so the
  // calls must follow the order of the approval steps.
  const [waiting] = requestStoreOf(company).listRequests(actor.user, { nExportFor: 1 });
  requestStoreOf(company).decideRequest(actor, waiting!.id, { result: 0, comments: "", form });
}

/** Fills in the second interview record and the decision to hire, and then tries to reject the request. */
async function decideInterview(page: Page): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click("text=My Approvals");
  await page.click(".record >> text=面试流程");
  await page.fill(`${field("Interview Record2_Remarks")} textarea`, "Knows the market");
  const items = "Interview Record2_Scoring Items_";
  await pickAll(page, { [`${items}沟通`]: "Perfect", [`${items}态度`]: "Good", "Final Decision_Hire": "Yes" });
  await page.click(".request-view .bottom-bar >> text=Approve");
  // The button before this only opens the page for the decision. Here the choice changes to a
  // rejection, which the server will refuse, and the page stays open for the caller.
  await page.click(".approve-page .result-1");
  await page.fill(".approve-page textarea", "ok");
  await page.click(".approve-page >> text=OK");
}

interface Postings {
  RetriveList(query: object): Promise<unknown>;
  GetListInfo(): string[][];
  InternalApplyForOnDuty(query: object): Promise<unknown>;
}
/**
 * Every step is optional, because the page's modules load one after another.
 */
interface PageGlobals {
  app?: { IMPL?: { BASE?: { GetMdlMgr?(): { mdlStaffingMgr?: { GetJobPostingMgr(): Postings | undefined } } } } };
}
/**
 * Runs inside the page, so it can't use variables of the test. It yields undefined until the
 * postings are available, and `waitForFunction` keeps calling it until then.
 */
const postingsOf = () => (globalThis as PageGlobals).app?.IMPL?.BASE?.GetMdlMgr?.().mdlStaffingMgr?.GetJobPostingMgr();

it("from a requisition to a hire: an employee applies for the posting, is interviewed, and can be hired only once", async () => {
  const manager = await open("manager");
  await openNewRequest(manager, "招聘申请");
  await pickAll(manager, { "Job Requstion_Department": "销售部", "Job Requstion_JobPos": "销售代表 [S01]" });
  await pickAll(manager, { "Job Requstion_Site": "上海" });
  await manager.fill(`${field("Job Requstion_Hire Count")} input`, "5");
  await manager.waitForSelector(`${field("Job Requstion_DisplayUnscheduledHireCount")} >> text=3`);
  await submit(manager);
  approveWithoutPage(4);
  approveWithoutPage(3);
  const employee = await open("employee");
  const postings = await employee.waitForFunction(postingsOf);
  await postings.evaluate(async (all) => {
    // The list must be loaded before its first row is read, whose first column holds the posting's
    // id.
    await all!.RetriveList({ nStatus: 2 });
    await all!.InternalApplyForOnDuty({ nId: all!.GetListInfo()[0]![0] });
  });
  await manager.goBack();
  await manager.click("#idMainNavWrap");
  await manager.waitForSelector("text=林悦 has applied 销售代表");

  const hr = await open("hr");
  await openNewRequest(hr, "面试流程");
  await pickAll(hr, { "Interview Info_JobPosting": "销售代表", "Interview Info_CandiID": "林悦" });
  // if the newly chosen posting can't be loaded, the form shows the previous one again, with its candidate
  phones.server.faults.add({ path: "/KVB/DAPI/HR/STF/SVO/JobPosting/Get", status: 500, errorId: "err.websvo.unknown" });
  await pickAll(hr, { "Interview Info_JobPosting": "大客户经理 36" });
  await hr.click(".message-box >> text=OK");
  const shown = ["JobPosting", "CandiID"].map((name) => picked(hr, `Interview Info_${name}`));
  expect(await Promise.all(shown)).toEqual(["销售代表", "林悦"]);
  await hr.click(field("nameInterviewSpecialInterviewer_01"));
  await pickFound(hr, "陈悦");
  await submit(hr);
  approveWithoutPage(4);
  const record = new CConfig();
  // Fills in only the first interview record. The second one is filled in by hr on the page.
  record.WriteDouble("Interview Record", "Score", 4);
  // user 2 is the interviewer who was chosen above
  approveWithoutPage(2, record);
  await hr.goBack();
  await decideInterview(hr);
  await hr.click(".message-box:has-text('Could not reject an interview process') >> text=OK");
  // Uses the approve page that is still open after the refusal, and approves with the values
  // entered before.
  await hr.click(".approve-page .result-0");
  await hr.click(".approve-page >> text=OK");
  await hr.waitForSelector(".request-lists");

  const { company } = phones.server;
  const [interview] = requestStoreOf(company).listRequests(company.people.get(3)!, { nExportFor: 0, nWfType: 67105 });
  await hr.goBack();
  await openNewRequest(hr, "录用申请");
  // The choice shows the interview by its formatted id, so the raw number wouldn't be found.
  await pickAll(hr, { "Interview Info_Precursor": FormatBigId(interview!.id) });
  // The candidate's name comes from the chosen interview. Waiting for it ensures that the form has
  // taken over that data before more is filled in.
  await hr.waitForSelector(`${field("HireInfo_CandiName")} >> text=林悦`);
  await pickAll(hr, {
    "Hire Info_Cost Center": "销售费用",
    "Hire Info_Branch": "恒远精密",
    "Hire Info_Employer": "恒远精密",
  });
  await pickAll(hr, { "Hire Info_Status": "On duty", "Hire Info_Type": "全职" });
  await submit(hr);
  approveWithoutPage(4);
  const [hire] = requestStoreOf(company).listRequests(company.people.get(3)!, { nExportFor: 0, nWfType: 67106 });
  const score = hire!.form.ReadDouble("Interview Info", "Score");
  // The score and the posting were never entered in the hire, so they must have come from the
  // interview.
  expect([hire!.state, score, hire!.form.ReadString("Hire Info", "!JobPosting")]).toEqual([3, 4.25, "销售代表"]);

  await hr.goBack();
  await openNewRequest(hr, "录用申请");
  await hr.click(field("Interview Info_Precursor"));
  // Without this wait, the missing id could simply mean that the choice hasn't opened yet.
  await hr.waitForSelector(".choice-sheet");
  expect(await hr.locator(".choice-sheet").innerText()).not.toContain(FormatBigId(interview!.id));
  // Exactly two failures may reach the consoles, in this order: the posting that couldn't be
  // loaded, and the refused rejection.
  expect(phones.complaints()).toEqual([expect.stringContaining("500"), expect.stringContaining("409")]);
});
