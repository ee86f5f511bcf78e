/*
 * Opens the app at phone size and checks how its screens look. The first test walks through the
 * screens for three combinations of language, width and font size, lets layoutErrors measure them
 * inside the browser, and collects the faults by screen so that one assertion at the end shows
 * them together. Its steps build on each other, because a screen is reached from the previous one
 * by a tap or a step back. The second test compares the computed colour of a button before and
 * after a theme class is set.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import type { Phone } from "./harness.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
let phone: Phone;

/** Finds buttons that are too small to tap, texts that are cut off or overlap the next one, and views that scroll sideways. */
function layoutErrors(page: Page): Promise<string[]> {
  // The callback runs in the browser and can't use variables of this module, so its helpers are
  // defined inside it and it returns plain strings.
  return page.evaluate(() => {
    const describe = (element: Element) => `${element.className} ${element.textContent?.trim().slice(0, 20)}`;
    // Skips elements without a size and those wholly above or below the window. Elements that
    // stick out sideways still count, as the check for cut texts needs them.
    const isShown = ({ width, height, top, bottom }: DOMRect) => width && height && bottom > 0 && top < innerHeight;
    const targets = [...document.querySelectorAll("button, [role=button], .van-cell--clickable")];
    const small = targets.filter((element) => {
      const size = element.getBoundingClientRect();
      // The shorter side decides: a button of 60 by 40 pixels is too small, one of 43 by 43 is
      // not.
      return isShown(size) && Math.min(size.width, size.height) < 43;
    });
    // Takes only elements without child elements, so a fault is reported at the innermost element
    // and not again for its containers.
    const texts = [...document.querySelectorAll("body *")].filter((element) => element.children.length === 0);
    const cut = texts.filter((element) => {
      const size = element.getBoundingClientRect();
      // One pixel is allowed for rounding: in a window of 320, a right edge at 321 passes and one
      // at 321.5 does not. The second condition finds content wider than its own box.
      return isShown(size) && (size.right > innerWidth + 1 || element.scrollWidth > element.clientWidth + 1);
    });
    const wide = [...document.querySelectorAll(".view, .pick-page")].filter((one) => one.scrollWidth > innerWidth);
    return Object.entries({ small, cut, wide }).flatMap(([fault, all]) =>
      all.map((one) => `${fault}: ${describe(one)}`),
    );
  });
}

it.each([
  ["en-US", 320, 21],
  ["zh-CN", 320, 21],
  ["en-US", 390, 32],
])("the texts of %s fit on a phone that is %i px wide, with a font of %i px", async (locale, width, fontSize) => {
  phone = await phones.openPhone({ account: "employee", locale });
  const { page } = phone;
  await page.setViewportSize({ width, height: 640 });
  const allFaults: Record<string, string[]> = {};
  const check = async (name: string, selector: string) => {
    await page.waitForSelector(selector);
    // Set as an inline style of the root element, so it overrides the style sheets' font size
    // without important rules.
    await page.evaluate(`document.documentElement.style.fontSize = "${fontSize}px"`);
    // wait until the view has slid in
    await page.waitForSelector("[class*=-enter-active]", { state: "detached" });
    const faults = await layoutErrors(page);
    if (faults.length > 0) allFaults[name] = faults;
  };
  await check("main list", "#idListRequestAndApproval");
  await page.click(".icon-gear");
  await check("settings", ".settings .icon-forward");
  await page.goBack();
  await page.click("#idListIMsgItem");
  await check("conversations", ".conversation-row");
  await page.click(".conversation-row >> nth=0");
  await check("conversation", ".talk-page .message");
  await page.goBack();
  // The conversation has to be gone before the next step back, or the two steps could overlap. The
  // same applies to the list of schemes below.
  await page.waitForSelector(".talk-page", { state: "detached" });
  await page.goBack();
  await page.click("#idListRequestAndApproval");
  await check("requests", ".record");
  await page.click(".request-lists .icon-more");
  await check("menu", ".choice-sheet");
  await page.click(".choice-sheet .quiet");
  await page.click(".request-lists .bottom-bar button");
  await page.click("#idEditWorkFlowScheme");
  await check("schemes", ".pick-page li");
  await page.goBack();
  await page.waitForSelector(".pick-page", { state: "detached" });
  await page.goBack();
  await page.click(".record >> nth=0");
  await check("request", ".request-view .van-field");
  expect(allFaults).toEqual({});
});

it("a theme also changes the colours of Vant's components", async () => {
  phone = await phones.openPhone({ account: "employee" });
  const { page } = phone;
  await page.click("#idListRequestAndApproval");
  // Reads the style anew at each call, so the same function serves before and after the theme
  // changes.
  const colour = () =>
    page.locator(".request-lists .van-button").evaluate((one) => getComputedStyle(one).backgroundColor);
  expect(await colour()).toBe("rgb(255, 138, 60)");
  await page.evaluate("document.documentElement.classList.add('cust-blue')");
  expect(await colour()).toBe("rgb(22, 89, 214)");
});
