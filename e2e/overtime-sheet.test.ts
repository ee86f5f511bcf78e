import { expect, it } from "vitest";
import { requestsOf, State } from "../server/requests.ts";
import { withPhones } from "./phones.ts";
import { begin, field, pick, pickDay, pickFound, pickTime, tapBar } from "./request-forms.ts";

const phones = withPhones();

it("overtime of two people with common times is kept, opened again and filed", async () => {
  const page = await phones.open("employee");
  const cell = (name: string) => `OTSheet_Grid_${name}`;
  const lines = page.locator(`${field("OTSheet_Grid")} > section`);
  const name = async (line: number, person: string) => {
    await lines
      .nth(line)
      .locator(`[data-field="${cell("Employee")}"]`)
      .click();
    await pickFound(page, person);
  };
  await begin(page, "批量加班");
  await pickDay(page, "OT Info_Date", "2024-03-01");
  await name(0, "林悦");
  await pickTime(page, cell("Begin Offset"), "18:00");
  await pickTime(page, cell("End Offset"), "20:30");
  await pick(page, cell("OT Type"), "Paid");
  await pick(page, cell("MA Type"), "With Allowance");
  await pick(page, cell("Present Type"), "在公司");
  await name(1, "陈");
  await tapBar(page, "Save");
  await page.click('text="Fill them in"');
  await pick(page, cell("OT Type"), "Shift");
  await pick(page, cell("MA Type"), "Without Allowance");
  await pick(page, cell("Present Type"), "在家");
  await tapBar(page, "Save");
  await page.waitForSelector(".request-lists");

  await page.click(".record >> text=批量加班");
  await expect.poll(() => lines.count()).toBe(3);
  await page.fill(`${field("OT Info_Reason")} textarea`, "盘点");
  await lines.nth(1).click();
  await pickTime(page, cell("End Offset"), "21:00");
  await expect.poll(() => lines.nth(0).innerText()).toContain("3 hours");
  await tapBar(page, "Submit");
  await page.waitForSelector(".request-lists");
  const company = phones.server.company;
  const [filed] = requestsOf(company).list(company.people.get(1)!, { nExportFor: 0 });
  const sheet = filed!.form.ObtainSubkey("OT Sheet");
  const stored = ["0000", "0001"].map((line) => [
    sheet.ReadDWord(line, "End Offset"),
    sheet.ReadDWord(line, "Duration"),
  ]);
  expect([filed!.state, ...stored]).toEqual([State.submitted, [1260, 180], [1260, 180]]);
  expect(phones.complaints()).toEqual([]);
});
