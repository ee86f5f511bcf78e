/** Third-party modules work with the globals of the client, and their faults don't stop the page. */
import { expect, it } from "vitest";
import { pressBack, startServer } from "./harness.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones(() => startServer(["e2e/third-party"]));

it("a third-party module finds its globals at the start: its row, tasks and taps work, and so do all other modules", async () => {
  const page = await phones.open("employee");
  const rows = await page.locator(".main-nav-li-flag").allInnerTexts();
  expect(rows).toEqual(expect.arrayContaining(["Request and Approval", "Plain news", "Payroll"]));
  expect(rows.indexOf("Plain news")).toBe(rows.indexOf("Request and Approval") + 1);
  expect(rows.lastIndexOf("Plain news")).toBe(rows.indexOf("Plain news"));
  const readNews = async () => {
    await page.click("#idListPlain");
    const text = await page.locator(".message-box").innerText();
    await page.click(".message-box button.main");
    return text;
  };
  await expect.poll(readNews).toMatch(/^Hengyuan Precision\s+林悦, it is 08:30, ready/);
  expect(await page.evaluate("globalThis.plainFound")).toEqual([4, "1.5 hours", "first task", true]);
  // third-party code can put a markdown editor into any element
  const edited = () => page.evaluate("globalThis.plainEditor.GetValue()");
  await page.evaluate(`{
    document.body.prepend(Object.assign(document.createElement("div"), { id: "plain-editor" }));
    globalThis.plainEditor = new Vexlib.UI.CMarkDownEditor({ renderTo: "plain-editor", placeHodler: "Plain" });
    plainEditor.SetValue("bold");
  }`);
  await page.click('#plain-editor [aria-label="Bold"]');
  expect([await page.getByPlaceholder("Plain").inputValue(), await edited()]).toEqual(["**bold**", "**bold**"]);
  // third-party code can send a request before a chosen file is uploaded
  await page.evaluate(`{
    document.body.prepend(Object.assign(document.createElement("b"), { id: "plain-file" }));
    new TOOLS.CFileUpload({
      stDomId: "plain-file",
      fnBeforeChangeCb(queue) {
        queue.PrependTask(() => {
          this.SetUrl("/KVB/GEN/IM/SendAtt?to_id=" + queue.GetVar("cfgResult").ReadDWord("", "ID"));
          queue.GoNext();
        });
        queue.Ajax({ url: "/KVB/LCore/Self/Get" });
      },
      fnSuccessCb: ({ stUrl }) => Object.assign(globalThis, { plainFile: stUrl }),
    });
  }`);
  await page.setInputFiles("#plain-file_FileUpload", {
    name: "a.txt",
    mimeType: "text/plain",
    buffer: Buffer.from("a"),
  });
  await expect.poll(() => page.evaluate("globalThis.plainFile")).toContain("to_id=1&");
  // the browser logs the 404 for the entry file that only our own modules have
  expect(phones.complaints()).toEqual([]);
});

it("opening a request waits for the scripts that register its type", async () => {
  const page = await phones.open("employee");
  const hasType = "app.IMPL.GetCtlBmodWinMgr().IsWftExist(77777)";
  // wait until the script has loaded, because `waitForRequest` below must not find this request, but that of the next page
  await expect.poll(() => page.evaluate(hasType)).toBe(true);
  const script = /GatherFiles.*form\.js/;
  await page.route(script, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  const isRequested = page.waitForRequest(script);
  await page.reload();
  await isRequested;
  expect(await page.evaluate(`app.IMPL.BASE.GetWorkflowCtl().requestTypesLoadPromise.then(() => ${hasType})`)).toBe(
    true,
  );
});

it("with `eval` allowed, scripts run before the next line: in an entry, a task and after a tap", async () => {
  const page = await phones.open("employee");
  await page.route("**/main.html", async (route) => {
    const response = await route.fetch();
    const headers = response.headers();
    headers["content-security-policy"] = headers["content-security-policy"]!.replace("script-src", "$& 'unsafe-eval'");
    await route.fulfill({ response, headers });
  });
  // each part declares a function that has the part's name
  await page.route(/GatherFiles.*Part/, (route) => {
    const [name] = /[A-Z][a-z]+Part/.exec(route.request().url())!;
    return route.fulfill({ contentType: "text/javascript", body: `"use strict"; function ${name}() {}` });
  });
  const body = `
    globalThis.usedParts = globalThis.usedParts ?? [];
    const load = (part) => BatchLoadJs(["/" + part + ".js"], 1);
    try {
      load("EntryPart");
      usedParts.push(new EntryPart());
    } catch {
      TOOLS.ShowNetError();
    }
    app.IMPL.BASE.tqInitModel.AppendTask((queue) => {
      load("StartPart");
      usedParts.push(new StartPart());
      queue.GoNext();
    });
    app.IMPL.RegistViewportReadyCb((queue) => {
      load("ReadyPart");
      usedParts.push(new ReadyPart(), app.GetMainPage().iMsgPnl);
      queue.GoNext();
    });
    app.IMPL.RegistInitMainViewCb(({ ggstMainListData }) =>
      ggstMainListData.push(["idListPlain", "Plain", "", 2500, "icon-xinwen", "#req_apv."]));
    app.IMPL.RegistMainNavListClickCb((id) => {
      if (id !== "idListPlain") return;
      load("TapPart");
      usedParts.push(new TapPart());
    });`;
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await page.reload();
  const used = () => page.evaluate("globalThis.usedParts?.map((one) => one?.constructor.name)");
  await expect.poll(used).toHaveLength(4);
  await page.click("#idListPlain");
  expect(await used()).toEqual(["EntryPart", "StartPart", "ReadyPart", expect.any(String), "TapPart"]);
  expect(await page.locator(".message-box").count()).toBe(0);
});

it("elements of the main list can be changed while another view shows", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.locator("#idListRequestAndApproval").waitFor({ state: "hidden" });
  await page.evaluate("document.getElementById('idListPlain_Text').textContent = 'Changed'");
  await pressBack(page);
  await page.getByText("Changed").click();
  await page.locator(".message-box").waitFor();
});

it("an entry script that always fails doesn't stop the page, even if it loads another script each time", async () => {
  const page = await phones.open("employee");
  const body = `
    document.head.append(Object.assign(document.createElement("script"), { src: "/files.json" }));
    throw new Error("always");`;
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  expect(await page.locator("#idListPlain").count()).toBe(0);
});

it("a script may be empty or begin with an HTML comment", async () => {
  const page = await phones.open("employee");
  const texts = { "/empty.js": "", "/comment.js": "<!-- for old browsers\nglobalThis.hasRun = true;\n//-->" };
  for (const [path, body] of Object.entries(texts))
    await page.route(`**${path}`, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await expect.poll(() => page.evaluate("'TOLM' in globalThis")).toBe(true);
  const load = (path: string) =>
    page.evaluate(`new Promise((done) => TOLM.IO.LoadJsAsync("${path}", (url, isLoaded) => done(isLoaded)))`);
  expect([await load("/empty.js"), await load("/comment.js"), await page.evaluate("hasRun")]).toEqual([
    true,
    true,
    true,
  ]);
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body: "" }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  expect(await page.locator(".message-box").count()).toBe(0);
});

it("a missing entry script is reported", async () => {
  const page = await phones.open("employee");
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ status: 404 }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  expect(await page.locator(".message-box").allInnerTexts()).toEqual([
    expect.stringMatching(/Uncaught exception\s+url: .*entry\.js/),
  ]);
});
