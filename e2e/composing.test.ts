/** IME input, as with Chinese and Android keyboards: the field already contains a word that the user hasn't confirmed yet. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { makeColumnTree } from "../server/trees.ts";
import { names, openWith } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { begin, field, tapBar } from "./request-forms.ts";

const phones = withPhones();

/**
 * Drives the input method through the DevTools protocol, because Playwright's own typing confirms
 * each character at once. This works only in Chromium.
 */
async function createIme(page: Page) {
  const browser = await page.context().newCDPSession(page);
  return {
    /** Types a word letter by letter without confirming it. */
    async compose(word: string): Promise<void> {
      // Sends growing beginnings of the word, for example l, lo, loy, with the cursor at the end.
      // Each one replaces the unconfirmed text so far, so a second call of compose continues the
      // same word instead of adding another.
      for (let end = 1; end <= word.length; end += 1)
        await browser.send("Input.imeSetComposition", {
          text: word.slice(0, end),
          selectionStart: end,
          selectionEnd: end,
        });
    },
    // Replaces the unconfirmed text with the final word, which ends the composition.
    confirm: (word: string) => browser.send("Input.insertText", { text: word }),
    /** Presses a key that the IME handles itself. */
    async press(key: string): Promise<void> {
      // 229 is the key code that browsers report for a key the input method has taken, so the page
      // can tell this press from a real one.
      for (const type of ["rawKeyDown", "keyUp"] as const)
        await browser.send("Input.dispatchKeyEvent", { type, key, windowsVirtualKeyCode: 229 });
    },
  };
}

it("Enter logs in with a name that isn't confirmed yet, but not if it only confirms a word", async () => {
  const { page } = await phones.openPhone();
  const ime = await createIme(page);
  const users: string[] = [];
  // Registered before any input, so that a login sent too early is recorded as well.
  page.on("request", (request) => {
    if (request.url().includes("LoginAnswer")) users.push(request.headers()["x-user"]!);
  });
  await page.fill("#idLoginPs", "practice");
  await page.locator("#idLoginUserName").pressSequentially("emp");
  // The field now holds emp and the unconfirmed loy. If the next Enter logged in, the name sent
  // would be employ.
  await ime.compose("loy");
  await ime.press("Enter");
  await ime.compose("loyee");
  // A real key press this time: it has to log in with the whole name, including the unconfirmed
  // part.
  await page.keyboard.press("Enter");
  await page.waitForSelector("#idMainNavUL");
  // Exactly one login proves that the first Enter sent nothing.
  expect(users).toEqual(["employee"]);
});

it("a search finds a word before it is confirmed", async () => {
  const page = await phones.open("employee");
  const ime = await createIme(page);
  await page.click("#idListRequestAndApproval");
  await tapBar(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  // iPhones put this special space between the syllables
  await ime.compose("sup\u2006plies");
  // The word was never confirmed and contains the special space, yet the search has to find the
  // one matching scheme.
  await expect.poll(() => page.locator(".pick-page li").allInnerTexts()).toEqual(["办公用品申请"]);

  // this Enter only confirms the word, so the user is still typing, and a message box doesn't take the focus
  await ime.press("Enter");
  // The timer throws the error outside the evaluate call, so it reaches the page as an uncaught
  // error and doesn't fail the test here. void keeps the timer's id from being returned.
  await page.evaluate("void setTimeout(() => { throw new Error('broken'); })");
  await page.waitForSelector(".message-box");
  expect(await page.evaluate("document.activeElement.tagName")).toBe("INPUT");
});

it("a text area grows with unconfirmed text, and back asks whether to save it", async () => {
  const page = await phones.open("employee");
  const ime = await createIme(page);
  await begin(page, "办公用品申请");
  const remarks = page.locator("textarea[name=Remarks]");
  await remarks.click();
  // Long enough to wrap over several lines, all of it unconfirmed.
  await ime.compose("one of many sentences. ".repeat(8));
  // The difference is the height of the text hidden by scrolling, so 0 means that the box has
  // grown to fit.
  await expect.poll(() => remarks.evaluate((box) => box.scrollHeight - box.clientHeight)).toBe(0);
  // Nothing has been confirmed, but the text still has to count as a change.
  await page.goBack();
  await page.waitForSelector(".message-box >> text=Save changes");
});

it("a word typed after an emoji isn't changed", async () => {
  const page = await phones.open("employee");
  const ime = await createIme(page);
  await openWith(page, names.manager);
  const text = page.locator(".message-field");
  await text.pressSequentially("OK");
  await page.click(".talk-bar [aria-label=Emoji]");
  await page.click(".emoji-choice button >> nth=0");
  // Choosing the emoji takes place outside the field, so a click brings the cursor back before the
  // word is composed.
  await text.click();
  await ime.compose("hao");
  // The expected text has nothing in place of the emoji, so this compares just the letters before
  // and after it.
  expect(await text.innerText()).toBe("OKhao");
});

it("a company's form script changes a word only after it is confirmed", async () => {
  // Makes a field whose script rewrites it on each change. The second argument sets the kind of
  // field, so both kinds go through the same steps.
  const rule = (script: string, Value: unknown) => ({ Value, Processors: { "On Changed": ["text", script] } });
  const fields = {
    编号: rule("form.测试.编号 = form.测试.编号.toUpperCase().slice(0, 5)", "text"),
    地点: rule("form.测试.地点 = form.测试.地点.toUpperCase().slice(0, 5)", ["texts", ["A", "B", "..."]]),
  };
  requestStoreOf(phones.server.company).addScheme({
    name: "改写",
    type: 769,
    columns: {},
    options: makeColumnTree({ Fields: { 0: { 测试: fields } } } as never),
    steps: [{ approverCode: "M,1" }],
  });
  const page = await phones.open("employee");
  const ime = await createIme(page);
  await begin(page, "改写");
  for (const name of Object.keys(fields)) {
    const box = page.locator(`${field(`测试_${name}`)} :is(input, textarea)`);
    await box.click();
    // the existing text is selected a moment after the click
    const selected = () =>
      box.evaluate((one: HTMLInputElement) => one.value.slice(one.selectionStart!, one.selectionEnd!));
    // Composing too early would add to the old text instead of replacing it. For an empty box both
    // sides are empty, and the wait ends at once.
    await expect.poll(selected).toBe(await box.inputValue());
    await ime.compose("hd-2");
    // Still in small letters: the script must not touch the word before it is confirmed.
    expect(await box.inputValue()).toBe("hd-2");
    await ime.confirm("hd-2");
    await expect.poll(() => box.inputValue()).toBe("HD-2");
    // the script must also run if its result is the same as before
    await page.keyboard.type("678");
    // After 6 the text is HD-26, which has the full five characters. The 7 and the 8 are then cut
    // off again, so the script gives the same result although the box has changed.
    await expect.poll(() => box.inputValue()).toBe("HD-26");
  }
});

it("when a comment has been posted, the word that its author is typing next isn't changed", async () => {
  const page = await phones.open("employee");
  const ime = await createIme(page);
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  const box = page.locator(".thread textarea");
  await box.pressSequentially("Sent. ");
  // Delays the answer by 1.5 seconds, so the next word is begun while the comment is still on its
  // way.
  phones.server.faults.add({ path: "/KVB/GEN/WFE/DIZ/PostMsg", delayMs: 1500 });
  await page.click(".thread >> text=Post");
  await box.click();
  await page.keyboard.press("End");
  await ime.compose("nih");
  // The post appears when the answer has arrived, in the middle of the composition. The word then
  // has to continue as if nothing had happened.
  await page.locator('.post:has-text("Sent.")').waitFor();
  await ime.compose("nihao");
  await ime.confirm("你好");
  // The posted text has been removed from the box, and the word typed meanwhile is complete.
  await expect.poll(() => box.inputValue()).toBe("你好");
});
