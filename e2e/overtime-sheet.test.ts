/*
 * Fills in an overtime sheet for two employees as a user would, saves it, opens it again, changes
 * an end time and submits it. The fields of the form are reached through the helpers for request
 * forms, by the names that the sheet's columns have. The result is then read from the server's
 * store, which shows that a time entered in one row counts for both.
 */
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { withPhones } from "./phones.ts";
import { begin, field, pick, pickDay, pickFound, pickTime, tapBar } from "./request-forms.ts";

const phones = withPhones();

it("batch overtime with common times can be saved, opened again and submitted", async () => {
  const page = await phones.open("employee");
  const cell = (name: string) => `OTSheet_Grid_${name}`;
  const rows = page.locator(`${field("OTSheet_Grid")} > section`);
  // Picks by row number, because the rows have the same field names and only their position tells
  // them apart.
  const pickEmployee = async (row: number, person: string) => {
    await rows
      .nth(row)
      .locator(`[data-field="${cell("Employee")}"]`)
      .click();
    await pickFound(page, person);
  };
  await begin(page, "批量加班");
  await pickDay(page, "OT Info_Date", "2024-03-01");
  await pickEmployee(0, "林悦");
  await pickTime(page, cell("Begin Offset"), "18:00");
  await pickTime(page, cell("End Offset"), "20:30");
  await pick(page, cell("OT Type"), "Paid");
  await pick(page, cell("MA Type"), "With Allowance");
  await pick(page, cell("Present Type"), "在公司");
  await pickEmployee(1, "陈");
  await tapBar(page, "Save");
  // The second employee still lacks the three types, so the first save asks about them. They are
  // picked now, with other values than in the first row, and saved again.
  await page.click('text="Fill them in"');
  await pick(page, cell("OT Type"), "Shift");
  await pick(page, cell("MA Type"), "Without Allowance");
  await pick(page, cell("Present Type"), "在家");
  await tapBar(page, "Save");
  await page.waitForSelector(".request-lists");

  await page.click(".record >> text=批量加班");
  // Two filled rows and one more are shown once the saved sheet has loaded.
  await expect.poll(() => rows.count()).toBe(3);
  await page.fill(`${field("OT Info_Reason")} textarea`, "盘点");
  await rows.nth(1).click();
  await pickTime(page, cell("End Offset"), "21:00");
  // The end was changed in the second row, but the first must follow: 18:00 to 21:00 is 3 hours,
  // where 20:30 gave 2.5.
  await expect.poll(() => rows.nth(0).innerText()).toContain("3 hours");
  await tapBar(page, "Submit");
  await page.waitForSelector(".request-lists");
  const company = phones.server.company;
  const [submitted] = requestStoreOf(company).listRequests(company.people.get(1)!, { nExportFor: 0 });
  const sheet = submitted!.form.ObtainSubkey("OT Sheet");
  // Times are stored as minutes of the day: 21:00 is 21 × 60 = 1260, and the duration 1260 − 1080
  // = 180.
  const stored = ["0000", "0001"].map((row) => [sheet.ReadDWord(row, "End Offset"), sheet.ReadDWord(row, "Duration")]);
  expect([submitted!.state, ...stored]).toEqual([RequestState.submitted, [1260, 180], [1260, 180]]);
  expect(phones.complaints()).toEqual([]);
});
