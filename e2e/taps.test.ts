import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { talkOf } from "./conversations.ts";
import { letViewsMove, pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { requestActions } from "./request-actions.ts";
import { begin, field } from "./request-forms.ts";

letViewsMove();
const phones = withPhones();

/** A hasty finger doesn't look what has come under it meanwhile. */
async function tapOften(page: Page, target: string, pause: number, times = 2): Promise<void> {
  const { x, y, width, height } = (await page.locator(target).boundingBox())!;
  const finger = await page.context().newCDPSession(page);
  const place = { x: x + width / 2, y: y + height / 2, button: "left", clickCount: 1 } as const;
  for (let left = times; left > 0; left -= 1) {
    // the next tap waits for no answer: on a busy machine that would be a slow finger
    for (const type of ["mousePressed", "mouseReleased"] as const)
      void finger.send("Input.dispatchMouseEvent", { type, ...place });
    await page.waitForTimeout(left > 1 ? pause : 700);
  }
}

it("the second half of a double tap decides nothing", async () => {
  const manager = await phones.open("manager");
  const approve = requestActions(phones).approve!;
  for (const pause of [200, 400]) {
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

it("what is still coming takes no tap, and lets none through to what lies behind", async () => {
  const employee = await phones.open("employee");
  const slowly = await employee.addStyleTag({ content: ".message-box { animation-duration: 99s !important }" });
  await employee.click("[aria-label=Logout]");
  const { x, y, width, height } = (await employee.locator(".message-box .main").boundingBox())!;
  await employee.waitForTimeout(600);
  await employee.mouse.click(x + width / 2, y + height / 2);
  await employee.waitForTimeout(600);
  expect(await employee.locator(".message-box, #idMainNavPnl").count()).toBe(2);
  await slowly.evaluate((style) => (style as HTMLElement).remove());
  await employee.click(".message-box .main");
  await employee.waitForURL("**/login.html*");
});

it("who knows the way needn't wait for a button", async () => {
  const employee = await phones.open("employee");
  await employee.click("#idListRequestAndApproval");
  await employee.click(".bottom-bar button", { trial: true });
  const { x, y, width, height } = (await employee.locator(".bottom-bar").boundingBox())!;
  await employee.goBack();
  await employee.click("#idListRequestAndApproval");
  const slides = (view: Element) => Promise.all(view.getAnimations().map((one) => one.finished.then(() => {})));
  await employee.locator(".workflow-panel").evaluate(slides);
  await employee.waitForTimeout(50);
  await employee.mouse.click(x + width / 2, y + height / 2);
  await employee.waitForSelector(".request-view");
});

it("a key that is pressed while a view goes opens nothing in it", async () => {
  const employee = await phones.open("employee");
  await employee.click("text=Information Publishing");
  await employee.focus(".notice");
  const asked: string[] = [];
  employee.on("request", (request) => asked.push(new URL(request.url()).pathname));
  const isGoing = employee.waitForSelector(".slide-back-leave-active");
  await pressBack(employee);
  await isGoing;
  await employee.keyboard.press("Enter");
  await employee.click("#idListRequestAndApproval");
  await employee.waitForSelector(".request-lists .record");
  expect(asked).not.toContain("/KVB/DAPI/GEN/IPUB/SVO/Msg/Get");
});

it("taps count also after the phone's clock was set back", async () => {
  const employee = await phones.open("employee");
  await begin(employee, "请假");
  const type = field("Leave Info_Vacation Type");
  await employee.waitForSelector(type);
  await employee.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() - 3_600_000;
  });
  for (const part of ["label", "button", ".icon-forward"]) {
    await employee.click(`${type} >> ${part}`);
    await employee.click(".choice-sheet >> text=Cancel");
    await employee.waitForSelector(".choice-sheet", { state: "detached" });
  }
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

it("who taps twice to send a message writes on at once", async () => {
  const employee = await talkOf(phones)("employee", "manager");
  await employee.click(".message-field");
  await employee.keyboard.type("one");
  await tapOften(employee, ".talk-send", 150);
  await employee.keyboard.type("two");
  expect(await employee.locator(".message-field").innerText()).toBe("two");
});
