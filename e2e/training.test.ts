/*
 * Tests the registration for a training, from the search for a course to the request for feedback.
 * The first test works on the form alone; the second follows one registration through the pages of
 * an employee, a manager and HR. The number of registered people is read from the client's own
 * lesson manager inside the HR page, so that page stays open while the manager approves in
 * another. The order matters: the count is read before and after the approval, and the feedback is
 * checked once the lessons have switched to evaluation.
 */
import type { JSHandle, Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";
import { approve, begin, field, picked, pickFound, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

/**
 * Opens the choice of one field in the "Register Info" section and picks the entry with this text.
 * The field's full name joins section and name with an underscore, as in "Register Info_Employee".
 */
async function choose(page: Page, name: string, text: string): Promise<void> {
  await page.click(field(`Register Info_${name}`));
  await pickFound(page, text);
}

it('a search continues in trainings that load later; the choice can be cleared with "<None>"', async () => {
  const page = await open("employee");
  await begin(page, "培训报名");
  const training = field("Register Info_LessonID");
  await page.click(training);
  await page.fill(".choice-sheet input", "急救");
  // A locator searches anew at each use, so the same one counts 6 entries now and 7 after
  // "More...", and last() then means the entry that was added.
  const found = page.locator(".choice-sheet >> text=消防与急救");
  await expect.poll(() => found.count()).toBe(6);
  await page.click(".choice-sheet >> text=More...");
  await expect.poll(() => found.count()).toBe(7);
  await found.last().click();
  await page.waitForSelector(`${training} >> text=/消防与急救 .7274/`);
  await page.click(training);
  await page.click(".choice-sheet >> text=〈None〉");
  await expect.poll(() => picked(page, "Register Info_LessonID")).toBe("〈None〉");
});

interface Lessons {
  GetById(id: string): Promise<{ value: { nRegistrated: number } }>;
  SwitchToEvaluate(): Promise<unknown>;
}
interface Client {
  app?: { IMPL?: { BASE?: { GetMdlMgr?(): { mdlTrnMgr?: { GetLessonMgr(): Lessons } } } } };
}
/** Returns the manager of lessons from the page's globals, as third-party code does. */
const lessonsOf = async (page: Page) =>
  (await page.waitForFunction(() =>
    (globalThis as Client).app?.IMPL?.BASE?.GetMdlMgr?.().mdlTrnMgr?.GetLessonMgr(),
  )) as JSHandle<Lessons>;
/**
 * The function runs in the page, where the handle becomes the real manager. The ID has to be
 * passed as an argument, because the function can't see variables of the test.
 */
const countIn = (lessons: JSHandle<Lessons>, id: string): Promise<number> =>
  lessons.evaluate(async (all, lesson) => (await all.GetById(lesson)).value.nRegistrated, id);

it("an approved registration of a colleague counts for the training, which later asks them for feedback", async () => {
  const employee = await open("employee");
  await begin(employee, "培训报名");
  await choose(employee, "Employee", "陈悦");
  await employee.click(field("Register Info_LessonID"));
  const choices = employee.locator(".choice-sheet >> text=/精益生产 .7274/");
  // Removes everything but digits, which leaves the training's ID. This works as long as the entry
  // shows no other number.
  const id = (await choices.first().innerText()).replace(/\D/g, "");
  await choices.first().click();
  await employee.waitForSelector(`${field("_HostLocation")} >> text=上海`);
  await choose(employee, "Pay Department", "销售部");
  await choose(employee, "Cost Center", "销售费用");
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const lessons = await lessonsOf(await open("hr"));
  expect(await countIn(lessons, id)).toBe(0);

  const manager = await open("manager");
  await approve(manager, "培训报名", async () => {
    await manager.waitForSelector(`${field("Register Info_LessonID")} >> text=精益生产`);
  });
  expect(await countIn(lessons, id)).toBe(1);
  await lessons.evaluate((all) => all.SwitchToEvaluate());

  // Opens new pages after the switch to evaluation, and checks there what the manager and the
  // employee are shown.
  const laterManager = await open("manager");
  await laterManager.click("#idMainNavLoginUserTodoCount");
  await laterManager.click(".todo-item >> text=精益生产 is waiting for your feedback");
  await laterManager.waitForSelector(".message-box >> text=Please login to the desktop version to continue");
  const laterEmployee = await open("employee");
  await laterEmployee.click("#idListRequestAndApproval");
  await laterEmployee.waitForSelector(".record >> text=/精益生产 begin with .* 09:00, expenses: 301.5/");
  expect(phones.complaints()).toEqual([]);
});
