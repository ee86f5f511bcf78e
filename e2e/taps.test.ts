import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { talkOf } from "./conversations.ts";
import { letViewsMove, pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { requestActions } from "./request-actions.ts";
import { begin, field } from "./request-forms.ts";

letViewsMove();
const phones = withPhones();

/** What decides stands on the right of most bars, where something else was tapped before. */
const onTheRight = 0.75;

async function placeOn(page: Page, target: string, part = 0.5) {
  await page.click(target, { trial: true });
  const { x, y, width, height } = (await page.locator(target).boundingBox())!;
  return { x: x + width * part, y: y + height / 2 };
}
type Place = Awaited<ReturnType<typeof placeOn>>;

/** A hasty finger doesn't look what has come under it meanwhile. */
async function tapOften(page: Page, place: Place, pause: number, times = 2): Promise<void> {
  const finger = await page.context().newCDPSession(page);
  for (let left = times; left > 0; left -= 1) {
    // the next tap waits for no answer: on a busy machine that would be a slow finger
    for (const type of ["mousePressed", "mouseReleased"] as const)
      void finger.send("Input.dispatchMouseEvent", { type, ...place, button: "left", clickCount: 1 });
    await page.waitForTimeout(left > 1 ? pause : 700);
  }
}

/** What would take the next tap. */
const buttonAt = (page: Page, place: Place) =>
  page.evaluate(({ x, y }) => document.elementFromPoint(x, y)?.closest("button")?.textContent?.trim(), place);

async function slowDown(page: Page, rate: number): Promise<void> {
  await (await page.context().newCDPSession(page)).send("Emulation.setCPUThrottlingRate", { rate });
}

it.each([1, 6])("the second half of a double tap decides nothing, on a phone %i times as slow", async (rate) => {
  const manager = await phones.open("manager");
  const approve = requestActions(phones).approve!;
  for (const pause of [200, 480]) {
    // the result of the decision before is still chosen
    await approve.begin(manager);
    await manager.goBack();
    const place = await placeOn(manager, '.bottom-bar >> visible=true >> text="Approve..."', onTheRight);
    await slowDown(manager, rate);
    await tapOften(manager, place, pause);
    await slowDown(manager, 1);
    await manager.waitForTimeout(500);
    expect([pause, approve.count!(), await buttonAt(manager, place)]).toEqual([pause, 0, "OK"]);
  }
  await approve.tap(manager);
  await expect.poll(approve.count!).toBe(1);
});

it.each([
  [300, 1],
  [1500, 6],
])("a button that comes under the finger after %i ms isn't meant, on a phone %i times as slow", async (delay, rate) => {
  const employee = await phones.open("employee");
  const submits: unknown[] = [];
  employee.on("request", (request) => request.url().includes("/WFE/Submit") && submits.push(request));
  await requestActions(phones).renew!.begin(employee);
  const place = await placeOn(employee, '.bottom-bar >> visible=true >> text="Renew from this"', onTheRight);
  // low on the button, at the edge of the screen
  place.y += 18;
  phones.server.faults.add({ path: "/KVB/GEN/WFE/Create", delay });
  await slowDown(employee, rate);
  await employee.mouse.click(place.x, place.y);
  // a shield may lie over it
  const stands = ({ x, y }: Place) =>
    document
      .elementsFromPoint(x, y)
      .some((one) => one.matches("button:enabled") && one.textContent?.includes("Submit"));
  await employee.waitForFunction(stands, place);
  await employee.mouse.click(place.x, place.y);
  await slowDown(employee, 1);
  await employee.waitForTimeout(700);
  expect([submits.length, await buttonAt(employee, place)]).toEqual([0, "Submit"]);
  await employee.mouse.click(place.x, place.y);
  await expect.poll(() => submits.length).toBe(1);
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

it("who has scrolled knows what lies under the finger, and can tap it at once", async () => {
  const hr = await phones.open("hr");
  const { x, y } = await placeOn(hr, "#idListRequestAndApproval");
  await hr.touchscreen.tap(x, y);
  await hr.waitForSelector(".record");
  await hr.waitForTimeout(1000);
  const finger = await hr.context().newCDPSession(hr);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: Place[]) =>
    finger.send("Input.dispatchTouchEvent", { type, touchPoints });
  await touch("touchStart", { x, y });
  for (let way = 0; way <= 300; way += 20) await touch("touchMove", { x, y: y - way });
  // else the list would go on, and the tap only stop it
  await hr.waitForTimeout(100);
  await touch("touchMove", { x, y: y - 301 });
  await touch("touchEnd");
  await hr.touchscreen.tap(x, y);
  await hr.waitForSelector(".request-view .form-field");
});

it("back, and back again, needs no reading", async () => {
  const employee = await phones.open("employee");
  await employee.click("#idListRequestAndApproval");
  await employee.click(".record >> nth=0");
  await tapOften(employee, await placeOn(employee, ".request-view [aria-label=Back]"), 420);
  await employee.click("#idListRequestAndApproval", { trial: true });
});

it.each([
  [2, 200],
  [5, 150],
])("a row that is tapped %i times opens its list, and nothing in that", async (times, pause) => {
  const employee = await phones.open("employee");
  for (const row of ["#idListRequestAndApproval", "#idListIMsgItem"]) {
    await tapOften(employee, await placeOn(employee, row), pause, times);
    expect([row, await employee.locator(".request-view, .talk-page").count()]).toEqual([row, 0]);
    await employee.goBack();
    await employee.click(row, { trial: true });
  }
});

it("who taps twice to send a message writes on at once", async () => {
  const employee = await talkOf(phones)("employee", "manager");
  await employee.click(".message-field");
  await employee.keyboard.type("one");
  await tapOften(employee, await placeOn(employee, ".talk-send"), 150);
  await employee.keyboard.type("two");
  expect(await employee.locator(".message-field").innerText()).toBe("two");
});
