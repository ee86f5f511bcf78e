import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { letViewsMove } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { requestActions } from "./request-actions.ts";

letViewsMove();
const phones = withPhones();

/** A hasty finger doesn't look what has come under it meanwhile. */
async function tapOften(page: Page, target: string, pause: number, times = 2): Promise<void> {
  const { x, y, width, height } = (await page.locator(target).boundingBox())!;
  for (let left = times; left > 0; left -= 1) {
    await page.mouse.click(x + width / 2, y + height / 2);
    await page.waitForTimeout(left > 1 ? pause : 700);
  }
}

it("the second half of a double tap decides nothing", async () => {
  const manager = await phones.open("manager");
  const approve = requestActions(phones).approve!;
  for (const pause of [200, 450]) {
    // the result of the decision before is still chosen
    await approve.begin(manager);
    await manager.goBack();
    const again = '.bottom-bar >> visible=true >> text="Approve..."';
    await manager.click(again, { trial: true });
    await tapOften(manager, again, pause);
    expect([pause, approve.count!(), await manager.isVisible(".approve-page")]).toEqual([pause, 0, true]);
  }
  await approve.tap(manager);
  await expect.poll(approve.count!).toBe(1);
});

it.each([
  [2, 200],
  [5, 150],
])("a row that is tapped %i times opens its list, and nothing in that", async (times, pause) => {
  const employee = await phones.open("employee");
  for (const row of ["#idListRequestAndApproval", "#idListIMsgItem"]) {
    await tapOften(employee, row, pause, times);
    expect([row, await employee.locator(".request-view, .talk-page").count()]).toEqual([row, 0]);
    await employee.goBack();
    await employee.click(row, { trial: true });
  }
});
