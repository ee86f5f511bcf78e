import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";
import { approve, begin, field, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

async function find(page: Page, name: string, text: string): Promise<void> {
  await page.click(field(`Register Info_${name}`));
  await page.fill(".pick-page input", text);
  await page.click(`.pick-page li >> text=${text}`);
}

interface Lesson {
  nRegistrated: number;
}
interface Lessons {
  GetById(id: string): Promise<{ value: Lesson }>;
  SwitchToEvaluate(): Promise<unknown>;
}
declare const app: { IMPL: { BASE: { GetMdlMgr(): { mdlTrnMgr: { GetLessonMgr(): Lessons } } } } };

/** As a page on a computer does it. */
const participants = (page: Page, id: string): Promise<number> =>
  page.evaluate(async (lesson) => {
    const { value } = await app.IMPL.BASE.GetMdlMgr().mdlTrnMgr.GetLessonMgr().GetById(lesson);
    return value.nRegistrated;
  }, id);
const evaluate = (page: Page): Promise<unknown> =>
  page.evaluate(() => app.IMPL.BASE.GetMdlMgr().mdlTrnMgr.GetLessonMgr().SwitchToEvaluate());

it("somebody registers a colleague, whose training counts one more and asks for feedback in the end", async () => {
  const employee = await open("employee");
  await begin(employee, "培训报名");
  await find(employee, "Employee", "陈悦");
  await employee.click(field("Register Info_LessonID"));
  const choices = employee.locator(".choice-sheet >> text=/精益生产 .7274/");
  const id = (await choices.first().innerText()).replace(/\D/g, "");
  await choices.first().click();
  await employee.waitForSelector(`${field("_HostLocation")} >> text=上海`);
  await find(employee, "Pay Department", "销售部");
  await find(employee, "Cost Center", "销售费用");
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const planner = await open("hr");
  await planner.waitForFunction(() => app.IMPL.BASE.GetMdlMgr().mdlTrnMgr.GetLessonMgr());
  expect(await participants(planner, id)).toBe(0);

  const manager = await open("manager");
  await approve(manager, "培训报名", async () => {
    await manager.waitForSelector(`${field("Register Info_LessonID")} >> text=精益生产`);
  });
  expect(await participants(planner, id)).toBe(1);
  await evaluate(planner);

  const later = await open("manager");
  await later.click("#idMainNavLoginUserTodoCount");
  await later.click(".todo-item >> text=精益生产 is waiting for your feedback");
  await later.waitForSelector(".message-box >> text=Please login to the desktop version to continue");
  const mine = await open("employee");
  await mine.click("#idListRequestAndApproval");
  await mine.waitForSelector(".record >> text=/精益生产 begin with .* 09:00, expenses: 301.5/");
  expect(phones.complaints()).toEqual([]);
});
