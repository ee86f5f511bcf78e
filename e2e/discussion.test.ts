/*
 * Tests the discussion of a request and the change of a user's portrait through real browser
 * pages. The discussion tests run openRequest first and then openThread, which clicks in the
 * request view that openRequest has waited for; attach in turn needs the open thread. All tests
 * share one `phones`, whose server lives in reach of the test code. They therefore change the
 * server directly, by adding posts or setting faults, and then check what the page makes of it.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

const dot = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);
const picture = { name: "plan.png", mimeType: "image/png", buffer: dot };

async function openRequest(account: string): Promise<Page> {
  const page = await phones.open(account);
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Requests");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.waitForSelector("#idEditWorkFlowPnl");
  return page;
}

async function openThread(page: Page): Promise<void> {
  await page.click(".request-view .title-bar >> text=Diz");
  await page.waitForSelector(".thread textarea");
}

async function attach(page: Page, file: typeof picture): Promise<void> {
  // The wait starts before the click, because an event that fires before anybody listens is lost.
  // It isn't awaited here, since it can only resolve after the click.
  const chooser = page.waitForEvent("filechooser");
  await page.click(".thread .file-pick");
  await (await chooser).setFiles(file);
}

it("a post can contain a mention and a picture; HTML in it is shown as text", async () => {
  const page = await openRequest("employee");
  await openThread(page);
  // The file name is itself HTML. If it were inserted as markup anywhere, an element with an
  // onerror attribute would appear, which the count below looks for.
  await attach(page, { ...picture, name: "<img src=x onerror=alert(1)>.png" });
  await page.waitForSelector(".pending");
  // Keys are pressed one by one, and the final "@" opens the page for picking a person. The next
  // line types into that page, no longer into the comment.
  await page.locator(".thread textarea").pressSequentially("**Look** <script>alert(1)</script> @");
  await page.locator(".pick-page input").pressSequentially("min");
  // "min" is the pinyin of 敏. Waiting until the first row contains it makes sure that the click
  // below doesn't hit a row of the unfiltered list.
  await page.waitForSelector(".pick-page li >> nth=0 >> text=敏");
  await page.click(".pick-page li >> nth=0");
  await page.waitForSelector(".pick-page", { state: "detached" });
  // The typed "@" has become "@[id] name: ". The `$` also checks that this stands at the end, so
  // the user can go on writing after it.
  expect(await page.inputValue(".thread textarea")).toMatch(/<\/script> @\[\w+\] \S.*: $/);

  await page.click(".markdown-tools [aria-label=Picture]");
  await page.waitForSelector(".choice-sheet img");
  await page.click(".choice-sheet >> text=.png");
  await page.click(".thread >> text=Post");
  const post = page.locator(".post").last();
  await post.waitFor();
  expect(await post.locator(".markdown-body strong").innerText()).toBe("Look");
  expect(await post.locator("script, [onerror]").count()).toBe(0);
  // Posting must empty both the text field and the list of pending files, otherwise the next post
  // would repeat them.
  expect([await page.inputValue(".thread textarea"), await page.locator(".pending").count()]).toEqual(["", 0]);

  await post.locator(".post-files button").click();
  await page.waitForSelector(".van-image-preview img");
  await page.goBack();
  // "hidden" is fulfilled by a preview that is removed as well as by one that merely isn't
  // displayed.
  await page.waitForSelector(".van-image-preview", { state: "hidden" });

  // another page shows the post as the server has stored it
  const again = await openRequest("employee");
  await openThread(again);
  expect(await again.locator(".post").last().locator(".post-files button").innerText()).toContain("onerror");
  expect(await again.locator(".post").last().locator("img[alt*=alternative]").count()).toBe(1);
  expect(phones.complaints()).toEqual([]);
});

it("wide tables scroll instead of breaking words", async () => {
  const page = await openRequest("employee");
  await openThread(page);
  // Nine header cells, followed by the row of dashes without which Markdown doesn't recognize a
  // table.
  await page.fill(".thread textarea", `${"|Department".repeat(9)}|\n${"|-".repeat(9)}|`);
  await page.click(".markdown-tools [aria-label=Preview]");
  const cell = await page.locator(".markdown-body th >> nth=0").boundingBox();
  // A word that is broken over several lines would make its header cell taller than this.
  expect(cell!.height).toBeLessThan(40);
});

it("pictures that load above the visible posts don't move these", async () => {
  const { company } = phones.server;
  const [author, manager] = [company.people.get(1)!, company.people.get(2)!];
  // This must be the request that openRequest opens later, the first one marked as submitted.
  const { thread } = requestStoreOf(company).listRequests(author, {
    nExportFor: 0,
    nState: RequestState.submitted,
  })[0]!;
  for (let index = 1; index <= 30; index += 1) {
    // Posts 1 to 20 get an "old" picture and 21 to 30 a "new" one, so the slow pictures are all
    // above the quick ones. The number in the query gives each picture an address of its own.
    thread.addPost(manager, { content: `![plan](/images/${index > 20 ? "new" : "old"}.svg?${index})` });
  }
  const page = await openRequest("employee");
  // The executor of the promise runs at once, so this placeholder is replaced before anything can
  // call it.
  let loadOldPictures = () => {};
  const canLoad = new Promise<void>((resolve) => {
    loadOldPictures = resolve;
  });
  const body = '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300"/>';
  const response = { contentType: "image/svg+xml", body };
  await page.route("**/images/new.svg*", (route) => route.fulfill(response));
  await page.route("**/images/old.svg*", (route) => canLoad.then(() => route.fulfill(response)));
  await openThread(page);
  // Counts the pictures that aren't displayed at their size yet. The SVG is 300 pixels high, so
  // one with less than 200 counts as missing.
  const missing = (name: string) =>
    page
      .locator(`.post img[src*="${name}.svg"]`)
      .evaluateAll((all) => all.filter((one) => one.clientHeight < 200).length);
  await expect.poll(() => missing("new")).toBe(0);
  // A handle stays with this one element, whereas a locator would search for the last post again
  // at each use.
  const visiblePost = (await page.locator(".post").last().elementHandle())!;
  await visiblePost.evaluate((post) => post.scrollIntoView());
  const top = () => visiblePost.evaluate((post) => Math.round(post.getBoundingClientRect().top));
  const before = await top();
  // Without this check the test could pass although no picture was left to load after the position
  // was measured.
  expect(await missing("old")).toBeGreaterThan(0);
  loadOldPictures();
  await expect.poll(() => missing("old")).toBe(0);
  // Polled, because the page may correct its scroll position a moment after the pictures have got
  // their height.
  await expect.poll(top).toBe(before);
});

it("the discussion stays usable after an upload without a connection", async () => {
  const page = await openRequest("employee");
  await openThread(page);
  await page.fill(".thread textarea", "half a");
  // 20 times, because browsers repeat requests whose connection was closed without a response
  phones.server.faults.add({ path: "/KVB/GEN/WFE/DIZ/AddPendAtt", closesConnection: true, times: 20 });
  await attach(page, picture);
  await page.waitForSelector(".message-box >> text=ERR_CONNECTION_REFUSED");
  await page.click(".message-box button.main");
  // Some of the 20 faults may be left over, and they would hit the second upload.
  phones.server.faults.clear();
  // The button must not remain busy after the failure, or the user couldn't choose a file again.
  expect(await page.locator(".thread .file-pick[aria-busy=true]").count()).toBe(0);
  // the unsaved comment is still there after the user has opened another tab of the request
  await page.click(".request-view .title-bar >> text=Request Info");
  await openThread(page);
  expect(await page.inputValue(".thread textarea")).toBe("half a");
  await attach(page, picture);
  await page.waitForSelector(".pending >> text=plan.png");
  await page.click(".pending [aria-label=Remove]");
  await page.waitForSelector(".pending", { state: "detached" });
});

async function openOwnCard(page: Page): Promise<void> {
  await page.click("#idMainNavWrap");
  await page.click(".title-bar >> visible=true >> text=User");
}

it("a new portrait shows on the card and on the main page", async () => {
  const page = await phones.open("employee");
  const shown = () => page.locator("#idMainNavLoginUserPortraitImg").getAttribute("src");
  await openOwnCard(page);
  const name = page.locator("#idUserDetailUName");
  // A trial click does nothing but wait until the element could be clicked, which includes that it
  // has stopped moving. Only then is its position worth comparing.
  await name.click({ trial: true });
  const position = await name.boundingBox();
  const chooser = page.waitForEvent("filechooser");
  await page.click("#idUserDetailPortraitWrap");
  await (await chooser).setFiles(picture);
  await page.waitForSelector("img#idUserDetailPortrait[src*=att_id]");
  // The new portrait must take exactly the space of the old one, so the name beside it stays where
  // it was.
  expect(await name.boundingBox()).toEqual(position);
  await page.goBack();
  await expect.poll(shown).toMatch(/att_id=\d+/);

  // an upload that a reload has interrupted continues when the card opens again
  const before = await shown();
  await openOwnCard(page);
  phones.server.faults.add({ path: "/KVB/LCore/User/ResetPortrait", staysUnanswered: true });
  const next = page.waitForEvent("filechooser");
  await page.click("#idUserDetailPortraitWrap");
  // The reload below has to interrupt an upload that has begun, so the request must have been sent
  // first.
  await Promise.all([page.waitForRequest(/ResetPortrait/), (await next).setFiles(picture)]);
  await page.waitForTimeout(500);
  await page.reload();
  await openOwnCard(page);
  await page.goBack();
  // Both uploads use the same picture, so only the address of the image can tell the new portrait
  // from the previous one.
  await expect.poll(shown).not.toBe(before);
  expect(phones.complaints()).toEqual([]);
});
