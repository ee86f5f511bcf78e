/*
 * Checks that a notice published by one user reaches others, on an installed phone app and in a
 * browser list. One page acts as the author and publishes through globals of the client, while a
 * second page or the app is watched for the result. The app is installed anew before a test and
 * removed after it, but the server and its pages come from `phones`, so tests compare with what
 * they publish themselves. The author's globals must have loaded before anything can be published.
 */
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, it } from "vitest";
import { hostOf, logIn, PhoneApp } from "./phone-app.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
let app: PhoneApp;
beforeEach(async () => {
  app = await PhoneApp.install();
});
afterEach(() => app.remove());

/**
 * Waits for the global `TOLM`, because `publish` calls into the client's globals as soon as it
 * gets the page.
 */
async function openAuthor(): Promise<Page> {
  const page = await phones.open("hr");
  await page.waitForFunction(() => "TOLM" in globalThis);
  return page;
}

/** Publishes a notice through the globals that desktop pages use, because this client has no page for it. */
const publish = (page: Page, stTitle: string, stContent = "<p>At ten</p>") =>
  page.evaluate(
    async (notice) => {
      // This function runs in the page, so it can't see variables of the test; the notice comes in
      // as the argument of `evaluate`. The globals have no types here, hence the casts.
      const { app: client } = globalThis as unknown as { app: { IMPL: { BASE: { GetMdlMgr(): never } } } };
      const { mdlInfoPubModelMgr } = client.IMPL.BASE.GetMdlMgr() as {
        mdlInfoPubModelMgr: { GetInfoPubMgr(): Record<string, (argument?: unknown) => Promise<unknown>> };
      };
      // The order matters: `Create` makes the current notice, `GetCurInfo` then gives its id
      // without a promise, and `Submit` needs that id along with the same fields.
      const notices = mdlInfoPubModelMgr.GetInfoPubMgr();
      await notices.Create!(notice);
      const { stId } = notices.GetCurInfo!() as unknown as { stId: string };
      await notices.Submit!({ ...notice, stId });
      return stId;
    },
    { stTitle, stContent, bWithDiz: true },
  );

const titles = (page: Page) => page.locator("#idMainInfoPubPnl .record-title").allInnerTexts();

it("the phone shows a notification for a new notice, which opens at a tap, and can be commented with a file", async () => {
  let phone = await app.start();
  await logIn(phone, hostOf(phones.server));
  const author = await openAuthor();
  const id = await publish(author, "Fire <drill>", "<p>At ten</p><script>document.title = 'harmed'</script>");
  await expect.poll(() => app.state.notifications.at(-1)?.body).toMatch(/^Fire <drill> Published by /);
  const notification = app.state.notifications.at(-1)!;
  expect(notification.extra?.data).toBe(id);
  expect(await phone.locator("#idOnlyOneInstanceBgSound").count()).toBe(1);

  // the tap starts the app, so the notice must wait until its view has loaded
  await app.tapNotification(notification, false);
  // The start gives a new page, so `phone` must be replaced before the steps that follow.
  phone = await app.start();
  await phone.waitForSelector(".text-page h2 >> text=Fire <drill>");
  // The script in the notice would have changed the title to "harmed" if the page had run it.
  expect([await phone.locator(".document").innerText(), await phone.title()]).not.toContain("harmed");
  await phone.click("#idInfoPubDetailPnl >> text=Diz");
  await phone.click(".thread .file-pick");
  await phone.click("text=Select a file");
  await phone.waitForSelector(".pending");
  await phone.fill(".thread textarea", "I come");
  await phone.click(".thread >> text=Post");
  await phone.waitForSelector(".post >> text=I come");
  await app.pressBack();
  await phone.waitForSelector("#idInfoPubDetailPnl", { state: "detached" });
  expect(await phone.locator(".notice >> nth=0").getAttribute("class")).not.toContain("unread");

  await author.click("#idListInfoPubItem");
  await author.click(".notice >> text=Fire <drill>");
  await author.click("#idInfoPubDetailPnl >> text=Diz");
  // `[\s\S]*` also matches line breaks, so the text and the name of the picture may be on
  // different lines of the same post.
  await expect.poll(() => author.locator(".post").last().innerText()).toMatch(/I come[\s\S]*\.png/);
  // unsaved input of a comment is restored
  await author.fill(".thread textarea", "Bring a");
  await author.goBack();
  await author.click(".notice >> text=Fire <drill>");
  await author.click("#idInfoPubDetailPnl >> text=Diz");
  expect(await author.inputValue(".thread textarea")).toBe("Bring a");
  // Spreading both lists into one makes a failure print the complaints themselves.
  expect([...phones.complaints(), ...app.complaints]).toEqual([]);
});

it("new notices show at once at the top of the list, but don't disturb a user who has scrolled down", async () => {
  const [author, reader] = [await openAuthor(), await phones.open("employee")];
  await reader.waitForSelector("#idListInfoPubItem .nav-hasnewmsg");
  await reader.click("#idListInfoPubItem");
  await reader.waitForSelector(".notice");
  await publish(author, "First");
  await expect.poll(async () => (await titles(reader))[0]).toBe("First");

  const scrollTo = (y: number) =>
    reader.locator("#idInfoPubIFramePanel").evaluate((view, top) => view.scrollTo(0, top), y);
  await scrollTo(1500);
  // Scrolling loads more notices. Waiting for 40 titles before taking the snapshot keeps a late
  // part of the list from looking like a change caused by "Second".
  await expect.poll(async () => (await titles(reader)).length).toBe(40);
  const before = await titles(reader);
  await publish(author, "Second");
  // That nothing changes can't be polled for, so the new notice gets a fixed time in which it
  // could wrongly appear.
  await reader.waitForTimeout(800);
  expect(await titles(reader)).toEqual(before);
  await scrollTo(0);
  await expect.poll(async () => (await titles(reader)).slice(0, 2)).toEqual(["Second", "First"]);
  expect(phones.complaints()).toEqual([]);
});
