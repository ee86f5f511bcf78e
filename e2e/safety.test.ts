/** Hostile texts and files do no harm, and a repeated request has no second effect. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { CConfig } from "../src/core/config.ts";
import { tapUntilTimeout } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

/**
 * Looks the request up anew at each call and takes the first submitted one of person 1. At least
 * one must exist. It has to be the request that `openThread` opens, so the store and the page must
 * list them in the same order.
 */
const submitted = () => {
  const { company } = phones.server;
  return requestStoreOf(company).listRequests(company.people.get(1)!, {
    nExportFor: 0,
    nState: RequestState.submitted,
  })[0]!;
};

/**
 * Opens the first submitted request and its thread, and returns once a comment can be typed.
 */
async function openThread(): Promise<Page> {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Requests");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  await page.waitForSelector(".thread textarea");
  return page;
}

it("a picture in a comment can't call the server, for example to log its readers out", async () => {
  const author = phones.server.company.people.get(2)!;
  // The second address writes the K as `%4b`, so a plain comparison of the text would miss that it
  // leads to the same path. The bold words show that the comment has been rendered.
  const content = "![a](/KVB/Auth/LoginBegin) ![b](/%4bVB/Auth/LoginBegin =9x9) **read me**";
  submitted().thread.addPost(author, { content });
  const page = await openThread();
  await page.waitForSelector(".markdown-body strong");
  // the server also refuses a call that comes from a picture
  const status = await page.evaluate(async () => {
    // Here the page itself requests the picture. `decode` waits for the answer and rejects because
    // it is no picture, which is ignored. Status 200 from the next call then means that the
    // session has survived.
    const image = new Image();
    image.src = "/KVB/Auth/LoginBegin";
    await image.decode().catch(() => {});
    return (await fetch("/KVB/CLI/VerifySession")).status;
  });
  expect(status).toBe(200);
});

it("injected scripts don't run in the pages, and other sites can't show the pages in a frame", async () => {
  const { page, context } = await phones.openPhone({ account: "employee" });
  await page.waitForSelector("#idListRequestAndApproval");
  const ran = await page.evaluate(async () => {
    // A script element created this way would normally run when it is appended, unlike one
    // inserted as HTML. The picture tries the second way, an inline handler.
    const script = Object.assign(document.createElement("script"), { textContent: "window.ran = true" });
    document.body.append(script);
    document.body.insertAdjacentHTML("beforeend", '<img src="data:," onerror="window.ran = true">');
    // The handler would run later, not at once, so it gets time before the result is read.
    await new Promise((resolve) => setTimeout(resolve, 300));
    return "ran" in window;
  });
  expect(ran).toBe(false);
  // A page of the same context shares the cookies of the logged-in phone. The route answers for
  // the other site, so no network is needed.
  const other = await context.newPage();
  await other.route("http://other.example/", (route) =>
    route.fulfill({ contentType: "text/html", body: `<iframe src="${phones.server.url}/mobile/login.html"></iframe>` }),
  );
  await other.goto("http://other.example/");
  // There is no event for a page that must not appear, hence the fixed wait.
  await other.waitForTimeout(500);
  const [, frame] = other.frames();
  expect(await frame!.locator("#app").count()).toBe(0);
});

it("one tap creates one post, even if the browser repeats the request after a broken connection", async () => {
  const page = await openThread();
  const { thread, applicant } = submitted();
  // Writes the thread into an empty `CConfig` each time and counts its posts, so every call sees
  // the current state.
  const count = () => thread.writeTo(new CConfig(), applicant).ObtainSubkey("Posts").listSubkeyNames(false).length;
  const before = count();
  // The server saves the post and then drops the connection, so a repeated request must be
  // recognised as the same post.
  phones.server.faults.add({ path: "/KVB/GEN/WFE/DIZ/PostMsg", closesConnection: true, isExecutedFirst: true });
  await page.fill(".thread textarea", "only once");
  await page.click(".thread >> text=Post");
  await page.waitForSelector('.post >> text="only once"');
  expect(count()).toBe(before + 1);
  // if the user posts the same text again, that creates a second post
  await page.fill(".thread textarea", "only once");
  await page.click(".thread >> text=Post");
  await expect.poll(count).toBe(before + 2);
});

it("after a timeout the page is usable again, and says that the outcome is unknown", async () => {
  const page = await openThread();
  const path = "/KVB/GEN/WFE/DIZ/PostMsg";
  phones.server.faults.add({ path, staysUnanswered: true });
  await page.fill(".thread textarea", "in a tunnel");
  await tapUntilTimeout(page, path, () => page.click(".thread >> text=Post"));
  await page.waitForSelector(".message-box >> text=The server hasn't answered");
  await page.click(".message-box button.main");
  // The text stays in the field, so the user can decide whether to post it again.
  expect(await page.inputValue(".thread textarea")).toBe("in a tunnel");
});

it("back cancels a pending navigation: the request doesn't open when its response arrives", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  let respond = () => {};
  const responseBlocker = new Promise<void>((resolve) => {
    respond = resolve;
  });
  phones.server.faults.add({ path: "/KVB/GEN/WFE/Get", responseBlocker });
  await page.click(".record >> nth=3");
  // Makes sure that the loading has begun, so that the step back meets a pending request.
  await page.waitForSelector(".loading-w.shown", { state: "attached" });
  const late = page.waitForResponse("**/KVB/GEN/WFE/Get*");
  // the first step back only cancels the loading
  await page.goBack();
  // A trial click checks that the row can be tapped, without tapping it: nothing covers the list
  // any more.
  await page.click(".record >> nth=3", { trial: true });
  await page.goBack();
  await page.click("#idListIMsgItem");
  await page.waitForSelector(".conversation-row");
  // The answer is released while another view is open, when it could do the most damage.
  respond();
  await late;
  await page.waitForTimeout(300);
  await page.goBack();
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".request-lists >> visible=true");
  expect(await page.locator(".request-view").count()).toBe(0);
});
