/** Accidental taps are ignored, such as the second half of a double tap. Intended taps aren't. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { talkOf } from "./conversations.ts";
import { letViewsMove, pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { requestActions } from "./request-actions.ts";
import { begin, field } from "./request-forms.ts";

// Several tests wait for the classes of running transitions, such as `.slide-back-leave-active`,
// so they depend on views that really move.
letViewsMove();
const phones = withPhones();

/**
 * In CSS pixels from the top left corner of the viewport, as bounding boxes, the mouse and
 * `elementFromPoint` all use them.
 */
interface Point {
  x: number;
  y: number;
}

/** Where to tap a bar of buttons, as a part of its width. The main button, which appears later, is on the right. */
const rightSide = 0.75;

/**
 * The trial click taps nothing, but waits until the control is visible, at rest and not covered.
 * So the box isn't null and isn't measured halfway through a slide. For a button at x = 10 with a
 * width of 200, the default part gives 110, and 0.75 gives 160.
 */
async function pointOn(page: Page, selector: string, part = 0.5): Promise<Point> {
  await page.click(selector, { trial: true });
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
  return { x: x + width * part, y: y + height / 2 };
}

/** Taps several times at the same point, without checking which control is there. */
async function tapRepeatedly(page: Page, point: Point, pause: number, times = 2): Promise<void> {
  // Raw input events skip the checks that Playwright makes before a click, which would wait for a
  // control to come to rest and so change the timing under test.
  const devtools = await page.context().newCDPSession(page);
  for (let left = times; left > 0; left -= 1) {
    // not awaited: on a busy machine the response would delay the next tap
    for (const type of ["mousePressed", "mouseReleased"] as const)
      void devtools.send("Input.dispatchMouseEvent", { type, ...point, button: "left", clickCount: 1 });
    // With two taps and a pause of 200, this waits 200 ms after the first and 700 ms after the
    // last, so that a wrongly accepted tap has time to show its effect.
    await page.waitForTimeout(left > 1 ? pause : 700);
  }
}

async function swipeUp(page: Page, { x, y }: Point): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  // The rest parameter gives `touchEnd` an empty list, since no finger is left on the screen then.
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: Point[]) =>
    devtools.send("Input.dispatchTouchEvent", { type, touchPoints });
  await touch("touchStart", { x, y });
  // Sends 16 moves in steps of 20 px, from 0 to 300. Many small moves make the browser treat this
  // as a scroll.
  for (let distance = 0; distance <= 300; distance += 20) await touch("touchMove", { x, y: y - distance });
  // without this pause the list keeps scrolling, and the next tap only stops it
  await page.waitForTimeout(100);
  // One more pixel after the pause makes the finger almost still when it lifts, so the list isn't
  // flung on.
  await touch("touchMove", { x, y: y - 301 });
  await touch("touchEnd");
}

/**
 * Gives undefined if there is no button at the point. Tests use it to prove that the new button
 * really was under the finger, because otherwise an ignored tap would prove nothing.
 */
const buttonAt = (page: Page, point: Point) =>
  page.evaluate(({ x, y }) => document.elementFromPoint(x, y)?.closest("button")?.textContent?.trim(), point);

/**
 * A rate of 1 means full speed, so callers use it to undo an earlier slowdown.
 */
async function slowDown(page: Page, rate: number): Promise<void> {
  await (await page.context().newCDPSession(page)).send("Emulation.setCPUThrottlingRate", { rate });
}

it.each([1, 6])("a double tap on Approve... doesn't approve, on a phone %i times as slow", async (rate) => {
  const manager = await phones.open("manager");
  const approve = requestActions(phones).approve!;
  for (const pause of [200, 550]) {
    // open the page once before, so that the result is already chosen
    await approve.prepare(manager);
    await manager.goBack();
    const point = await pointOn(manager, '.bottom-bar >> visible=true >> text="Approve..."', rightSide);
    await slowDown(manager, rate);
    await tapRepeatedly(manager, point, pause);
    await slowDown(manager, 1);
    // Leaves time for an approval that was sent by mistake to reach the server before the count.
    await manager.waitForTimeout(500);
    // The pause is in both arrays only so that a failure names it. The count must be 0 although
    // "OK" now lies where both taps went.
    expect([pause, approve.count!(), await buttonAt(manager, point)]).toEqual([pause, 0, "OK"]);
  }
  // A deliberate approval must still work, so the earlier taps were ignored for their timing and
  // not because the button is dead.
  await approve.tap(manager);
  await expect.poll(approve.count!).toBe(1);
});

it.each([
  [300, 1],
  [1500, 6],
])(
  "a tap on a button that has just appeared after %i ms is ignored, on a phone %i times as slow",
  async (delayMs, rate) => {
    const employee = await phones.open("employee");
    const submits: unknown[] = [];
    // Collects the requests themselves, so a submit counts even if the server hasn't answered it.
    employee.on("request", (request) => request.url().includes("/WFE/Submit") && submits.push(request));
    await requestActions(phones).renew!.prepare(employee);
    const point = await pointOn(employee, '.bottom-bar >> visible=true >> text="Renew from this"', rightSide);
    // tap the lower part of the button, near the edge of the screen
    point.y += 18;
    // The Submit button can't appear before this answer, so the delay sets the time between the
    // first tap and the new button. With 1500 ms the two taps are far apart, so it must be the
    // button's recent appearance that counts, not the time since the last tap.
    phones.server.faults.add({ path: "/KVB/GEN/WFE/Create", delayMs });
    await slowDown(employee, rate);
    await employee.mouse.click(point.x, point.y);
    // Runs inside the page, so it can't use variables from here and gets the point as an argument.
    // It requires an enabled button, as a disabled one would ignore the tap anyway.
    const isSubmitThere = ({ x, y }: Point) => {
      const button = document.elementFromPoint(x, y)?.closest("button:enabled");
      return button?.textContent?.includes("Submit");
    };
    await employee.waitForFunction(isSubmitThere, point);
    await employee.mouse.click(point.x, point.y);
    await slowDown(employee, 1);
    await employee.waitForTimeout(700);
    expect([submits.length, await buttonAt(employee, point)]).toEqual([0, "Submit"]);
    // The same point works once the button has been there for a while.
    await employee.mouse.click(point.x, point.y);
    await expect.poll(() => submits.length).toBe(1);
  },
);

it("a control that a keyboard has moved under the finger can be tapped, even right after a change elsewhere", async () => {
  const employee = await phones.open("employee");
  await employee.click("#idListRequestAndApproval");
  const { x, y } = await pointOn(employee, '.bottom-bar >> text="New Request"');
  const keyboard = 300;
  // Opens a row of the list at the very point where the button will be once the keyboard is open,
  // so that this place has been tapped before.
  await employee.mouse.click(x, y - keyboard);
  await employee.waitForSelector(".request-view");
  await employee.goBack();
  await employee.waitForSelector(".request-view", { state: "detached" });
  await employee.waitForTimeout(500);
  // A smaller viewport stands for the open keyboard. The bottom bar moves up by 300 px, which puts
  // "New Request" at `y - keyboard`.
  await employee.setViewportSize({ width: 390, height: 844 - keyboard });
  await employee.waitForTimeout(1000);
  // After a second of rest, only this unrelated change is recent. It must not make the button
  // count as new.
  await employee.evaluate(() => document.body.setAttribute("data-changed", ""));
  await employee.waitForTimeout(50);
  await employee.mouse.click(x, y - keyboard);
  await employee.waitForSelector("#idEditWorkFlowScheme");
});

it("a box that still fades in takes no tap, and neither does the view behind it", async () => {
  const employee = await phones.open("employee");
  // With 99 s the box is still almost invisible during both waits below, however slow the machine
  // is.
  const slowStyle = await employee.addStyleTag({ content: ".message-box { animation-duration: 99s !important }" });
  await employee.click("[aria-label=Logout]");
  const { x, y, width, height } = (await employee.locator(".message-box .main").boundingBox())!;
  await employee.waitForTimeout(600);
  await employee.mouse.click(x + width / 2, y + height / 2);
  await employee.waitForTimeout(600);
  // Both elements are still there, so the tap neither confirmed the logout nor reached the main
  // list.
  expect(await employee.locator(".message-box, #idMainNavPnl").count()).toBe(2);
  // Without the slow style the box appears at its usual speed, and the same button then works.
  await slowStyle.evaluate((style) => (style as HTMLElement).remove());
  await employee.click(".message-box .main");
  await employee.waitForURL("**/login.html*");
});

it("a new button in another place can be tapped at once", async () => {
  const employee = await phones.open("employee");
  await employee.click("#idListRequestAndApproval");
  await employee.click(".bottom-bar button", { trial: true });
  const { x, y, width, height } = (await employee.locator(".bottom-bar").boundingBox())!;
  await employee.goBack();
  await employee.click("#idListRequestAndApproval");
  // The empty `then` turns each result into undefined, because Animation objects can't usefully be
  // passed back from the page.
  const slides = (view: Element) => Promise.all(view.getAnimations().map((one) => one.finished.then(() => {})));
  await employee.locator(".workflow-panel").evaluate(slides);
  await employee.waitForTimeout(50);
  // Only 50 ms after the slide the button is still new, but the last tap was on a row elsewhere,
  // so this can't be the second half of a double tap.
  await employee.mouse.click(x + width / 2, y + height / 2);
  await employee.waitForSelector(".request-view");
});

it("a key pressed while a view slides out opens nothing in that view", async () => {
  const employee = await phones.open("employee");
  await employee.click("text=Information Publishing");
  await employee.focus(".notice");
  const paths: string[] = [];
  employee.on("request", (request) => paths.push(new URL(request.url()).pathname));
  // The wait starts before Back is pressed, because the class exists only during the short slide
  // and could otherwise be missed.
  const slidesOut = employee.waitForSelector(".slide-back-leave-active");
  await pressBack(employee);
  await slidesOut;
  await employee.keyboard.press("Enter");
  // Opening another list and waiting for its records gives a wrongly sent request time to appear
  // in `paths`.
  await employee.click("#idListRequestAndApproval");
  await employee.waitForSelector(".request-lists .record");
  expect(paths).not.toContain("/KVB/DAPI/GEN/IPUB/SVO/Msg/Get");
});

it("taps still work after the phone's clock was set back", async () => {
  const employee = await phones.open("employee");
  await begin(employee, "请假");
  const type = field("Leave Info_Vacation Type");
  await employee.waitForSelector(type);
  // Sets the clock back by an hour. If the client compared a stored time with `Date.now()`, the
  // difference would be about -3,600,000 ms, and each tap could look too early for the next hour.
  await employee.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() - 3_600_000;
  });
  for (const part of ["label", "button", ".icon-forward"]) {
    await employee.click(`${type} >> ${part}`);
    await employee.click(".choice-sheet >> text=Cancel");
    // The sheet must be gone before the next part is tapped, as it could still cover the field
    // while it leaves.
    await employee.waitForSelector(".choice-sheet", { state: "detached" });
  }
});

it("a list that has just appeared scrolls at once, and its rows can be tapped right after that", async () => {
  const employee = await phones.open("employee");
  const point = await pointOn(employee, "#idListRequestAndApproval");
  await employee.touchscreen.tap(point.x, point.y);
  await employee.waitForSelector(".record");
  await employee.waitForSelector(".slide-forward-enter-active", { state: "detached" });
  await swipeUp(employee, point);
  // The finger moved 300 px, but the browser uses up some of that before it recognises a scroll,
  // so the limit is lower.
  expect(await employee.locator(".request-lists").evaluate((view) => view.scrollTop)).toBeGreaterThan(200);
  await employee.touchscreen.tap(point.x, point.y);
  await employee.waitForSelector(".request-view .form-field");
});

it("Back can be tapped again as soon as the previous view has slid in", async () => {
  const employee = await phones.open("employee");
  await employee.click("#idListRequestAndApproval");
  await employee.click(".record >> nth=0");
  const { x, y } = await pointOn(employee, ".request-view [aria-label=Back]");
  const slidesIn = employee.waitForSelector(".slide-back-enter-active");
  await employee.mouse.click(x, y);
  await slidesIn;
  await employee.waitForSelector(".slide-back-enter-active", { state: "detached" });
  await employee.waitForTimeout(50);
  // The same point is now the Back button of the list. The slide ended just 50 ms ago, yet the tap
  // must count.
  await employee.mouse.click(x, y);
  await employee.click("#idListRequestAndApproval", { trial: true });
});

it.each([200, 500])("a double tap on Back within %i ms doesn't ask whether to log out", async (pause) => {
  const employee = await phones.open("employee");
  await employee.click("#idListRequestAndApproval");
  await tapRepeatedly(employee, await pointOn(employee, ".request-lists [aria-label=Back]"), pause);
  // A question about logging out would cover this row, and the trial click would then fail.
  await employee.click("#idListRequestAndApproval", { trial: true });
});

// Number of taps and pause between them in ms. With 5 taps at 150 ms, the last comes 600 ms after
// the first, so each tap of a series has to be ignored and not just the second.
it.each([
  [2, 200],
  [5, 150],
])("tapping a row %i times opens its list, but nothing in that list", async (times, pause) => {
  const employee = await phones.open("employee");
  for (const row of ["#idListRequestAndApproval", "#idListIMsgItem"]) {
    await tapRepeatedly(employee, await pointOn(employee, row), pause, times);
    expect([row, await employee.locator(".request-view, .talk-page").count()]).toEqual([row, 0]);
    await employee.goBack();
    // Waits until the main list is back before the next row is measured.
    await employee.click(row, { trial: true });
  }
});

it("a double tap on Send leaves the focus in the text field", async () => {
  const employee = await talkOf(phones)("employee", "manager");
  await employee.click(".message-field");
  await employee.keyboard.type("one");
  await tapRepeatedly(employee, await pointOn(employee, ".talk-send"), 150);
  await employee.keyboard.type("two");
  // The exact text shows two things: "one" has left the field, and the second tap didn't take the
  // focus away, as the keys would then have gone elsewhere.
  expect(await employee.locator(".message-field").innerText()).toBe("two");
});
