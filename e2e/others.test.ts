/** Modules that were not built here. */
import { expect, it } from "vitest";
import { startServer } from "./harness.ts";
import { withPhones } from "./phones.ts";

/**
 * Gives the server an additional folder of modules, from which the row "Plain news" and the other
 * plain scripts come.
 */
const phones = withPhones(() => startServer(["e2e/others"]));

it("a plain script finds its names at the start: its row, tasks and taps work, and so do all other modules", async () => {
  const page = await phones.open("employee");
  const rows = await page.locator(".main-nav-li-flag").allInnerTexts();
  expect(rows).toEqual(expect.arrayContaining(["Request and Approval", "Plain news", "Payroll"]));
  // The module's row comes directly after its neighbour, and the next check compares first and
  // last index to rule out a second copy.
  expect(rows.indexOf("Plain news")).toBe(rows.indexOf("Request and Approval") + 1);
  expect(rows.lastIndexOf("Plain news")).toBe(rows.indexOf("Plain news"));
  // Closes the message box after reading it, because polling calls this again and an open box
  // would cover the row.
  const tell = async () => {
    await page.click("#idListPlain");
    const text = await page.locator(".message-box").innerText();
    await page.click(".message-box button.main");
    return text;
  };
  await expect.poll(tell).toMatch(/^Hengyuan Precision\s+林悦, it is 08:30, ready/);
  // A string is evaluated as an expression in the page, so it can name globals that TypeScript
  // doesn't know here.
  expect(await page.evaluate("globalThis.plainFound")).toEqual([4, "1.5 hours", true]);
  // the markdown editor builds itself where a page wants it
  const edited = () => page.evaluate("globalThis.plainEditor.GetValue()");
  // The braces make this a block of statements. The element must be in the document before the
  // editor is built, because the editor finds it by its id.
  await page.evaluate(`{
    document.body.prepend(Object.assign(document.createElement("div"), { id: "plain-editor" }));
    globalThis.plainEditor = new Vexlib.UI.CMarkDownEditor({ renderTo: "plain-editor", placeHodler: "Plain" });
    plainEditor.SetValue("bold");
  }`);
  await page.click('#plain-editor [aria-label="Bold"]');
  // The text field and `GetValue` must agree, so a button's change has to reach both.
  expect([await page.getByPlaceholder("Plain").inputValue(), await edited()]).toEqual(["**bold**", "**bold**"]);
  // what is done about a chosen file may ask the server first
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
  // The upload control has its file input under the id of its element with `_FileUpload` added.
  await page.setInputFiles("#plain-file_FileUpload", {
    name: "a.txt",
    mimeType: "text/plain",
    buffer: Buffer.from("a"),
  });
  // The queued task takes the id from the response of `Self/Get`, so the address is right only if
  // that request ended before the upload. The `&` keeps ids such as 10 from matching.
  await expect.poll(() => page.evaluate("globalThis.plainFile")).toContain("to_id=1&");
  // the browser notes that the module has none of the files by which ours hand themselves over
  expect(phones.complaints().filter((one) => !one.includes("E2E%20Plain/fend/mobile/js/module.js"))).toEqual([]);
});

it("who opens a request waits for the scripts that bring its type", async () => {
  const page = await phones.open("employee");
  // Asks whether the request type that `form.js` registers, 77777, is known. Kept as a string
  // because it is used alone and inside another expression.
  const hasType = "app.IMPL.GetCtlBmodWinMgr().IsWftExist(77777)";
  // what the first page still asks for is none of the second one's
  await expect.poll(() => page.evaluate(hasType)).toBe(true);
  const script = /GatherFiles.*form\.js/;
  // Holds the script back for a second, so that the page has started well before the type arrives.
  await page.route(script, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  // Begins to listen before the reload; a wait started afterwards could miss the request.
  const asked = page.waitForRequest(script);
  await page.reload();
  await asked;
  // Asks once, without polling, at the moment `typesLoaded` resolves. If that promise didn't wait
  // for the delayed script, the answer would be false.
  expect(await page.evaluate(`app.IMPL.BASE.GetWorkflowCtl().typesLoaded.then(() => ${hasType})`)).toBe(true);
});

it("a plain script that always fails stops nobody else, also when it adds another one each time", async () => {
  const page = await phones.open("employee");
  // Adds a further script before it throws, so a retry of the entry leaves one more script element
  // in the page.
  const body = `
    document.head.append(Object.assign(document.createElement("script"), { src: "/files.json" }));
    throw new Error("always");`;
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  // The failed module has no row, while the wait above shows that the main list came up without
  // it.
  expect(await page.locator("#idListPlain").count()).toBe(0);
});

it("an entry that the server doesn't have is told as that", async () => {
  const page = await phones.open("employee");
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ status: 404 }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  // Comparing the whole array also checks that there is just one message, not one for a retry.
  expect(await page.locator(".message-box").allInnerTexts()).toEqual([
    expect.stringMatching(/Uncaught exception\s+url: .*entry\.js/),
  ]);
});
