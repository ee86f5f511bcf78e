/** Words that an input method is still composing, as Chinese ones and all of an Android keyboard: they stand in their field. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { requestsOf } from "../server/requests.ts";
import { columns } from "../server/trees.ts";
import { names, openWith } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { begin, field, tapBar } from "./request-forms.ts";

const phones = withPhones();

async function inputMethodOf(page: Page) {
  const browser = await page.context().newCDPSession(page);
  return {
    /** Letter by letter, behind what stands there. */
    async compose(word: string): Promise<void> {
      for (let end = 1; end <= word.length; end += 1)
        await browser.send("Input.imeSetComposition", {
          text: word.slice(0, end),
          selectionStart: end,
          selectionEnd: end,
        });
    },
    confirm: (word: string) => browser.send("Input.insertText", { text: word }),
    /** A key that the input method takes for itself. */
    async press(key: string): Promise<void> {
      for (const type of ["rawKeyDown", "keyUp"] as const)
        await browser.send("Input.dispatchKeyEvent", { type, key, windowsVirtualKeyCode: 229 });
    },
  };
}

it("'Go' logs in with all that stands there, Enter of the input method not at all", async () => {
  const { page } = await phones.openPhone();
  const inputMethod = await inputMethodOf(page);
  const users: string[] = [];
  page.on("request", (request) => {
    if (request.url().includes("LoginAnswer")) users.push(request.headers()["x-user"]!);
  });
  await page.fill("#idLoginPs", "practice");
  await page.locator("#idLoginUserName").pressSequentially("emp");
  await inputMethod.compose("loy");
  await inputMethod.press("Enter");
  await inputMethod.compose("loyee");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#idMainNavUL");
  expect(users).toEqual(["employee"]);
});

it("a search finds the word before it is done", async () => {
  const page = await phones.open("employee");
  const inputMethod = await inputMethodOf(page);
  await page.click("#idListRequestAndApproval");
  await tapBar(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  // as iPhones part its syllables
  await inputMethod.compose("sup\u2006plies");
  await expect.poll(() => page.locator(".pick-page li").allInnerTexts()).toEqual(["办公用品申请"]);

  // Enter has ended the word, not the search: a box that comes by itself leaves the cursor there
  await inputMethod.press("Enter");
  await page.evaluate("void setTimeout(() => { throw new Error('broken'); })");
  await page.waitForSelector(".message-box");
  expect(await page.evaluate("document.activeElement.tagName")).toBe("INPUT");
});

it("remarks that are being dictated grow, and whoever goes back is asked about them", async () => {
  const page = await phones.open("employee");
  const inputMethod = await inputMethodOf(page);
  await begin(page, "办公用品申请");
  const remarks = page.locator("textarea[name=Remarks]");
  await remarks.click();
  await inputMethod.compose("one of many sentences. ".repeat(8));
  await expect.poll(() => remarks.evaluate((box) => box.scrollHeight - box.clientHeight)).toBe(0);
  await page.goBack();
  await page.waitForSelector(".message-box >> text=Save changes");
});

it("a word behind an emoji stands there as it was composed", async () => {
  const page = await phones.open("employee");
  const inputMethod = await inputMethodOf(page);
  await openWith(page, names.manager);
  const text = page.locator(".message-field");
  await text.pressSequentially("OK");
  await page.click(".talk-bar [aria-label=Emoji]");
  await page.click(".emoji-choice button >> nth=0");
  await text.click();
  await inputMethod.compose("hao");
  expect(await text.innerText()).toBe("OKhao");
});

it("a company's rule changes a word when it is done, not under the input method", async () => {
  const rule = (script: string, Value: unknown) => ({ Value, Processors: { "On Changed": ["text", script] } });
  const fields = {
    编号: rule("form.测试.编号 = form.测试.编号.toUpperCase().slice(0, 5)", "text"),
    地点: rule("form.测试.地点 = form.测试.地点.toUpperCase().slice(0, 5)", ["texts", ["A", "B", "..."]]),
  };
  requestsOf(phones.server.company).addScheme({
    name: "改写",
    type: 769,
    columns: {},
    options: columns({ Fields: { 0: { 测试: fields } } } as never),
    steps: [{ path: "M,1" }],
  });
  const page = await phones.open("employee");
  const inputMethod = await inputMethodOf(page);
  await begin(page, "改写");
  for (const name of Object.keys(fields)) {
    const box = page.locator(`${field(`测试_${name}`)} :is(input, textarea)`);
    await box.click();
    // a text that stands there is selected a moment later
    const selected = () =>
      box.evaluate((one: HTMLInputElement) => one.value.slice(one.selectionStart!, one.selectionEnd!));
    await expect.poll(selected).toBe(await box.inputValue());
    await inputMethod.compose("hd-2");
    expect(await box.inputValue()).toBe("hd-2");
    await inputMethod.confirm("hd-2");
    await expect.poll(() => box.inputValue()).toBe("HD-2");
    // also when it comes to the same again
    await page.keyboard.type("678");
    await expect.poll(() => box.inputValue()).toBe("HD-26");
  }
});

it("a comment that arrives leaves the word alone that its author is composing behind it", async () => {
  const page = await phones.open("employee");
  const inputMethod = await inputMethodOf(page);
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  const box = page.locator(".thread textarea");
  await box.pressSequentially("Sent. ");
  phones.server.faults.add({ path: "/KVB/GEN/WFE/DIZ/PostMsg", delay: 1500 });
  await page.click(".thread >> text=Post");
  await box.click();
  await page.keyboard.press("End");
  await inputMethod.compose("nih");
  await page.locator('.post:has-text("Sent.")').waitFor();
  await inputMethod.compose("nihao");
  await inputMethod.confirm("你好");
  await expect.poll(() => box.inputValue()).toBe("你好");
});
