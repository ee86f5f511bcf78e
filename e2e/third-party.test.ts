/** Third-party modules work with the globals of the client, and their faults don't stop the page. */
import { expect, it } from "vitest";
import { makeContentSecurityPolicy } from "../server/page-policy.ts";
import { requestStoreOf } from "../server/requests.ts";
import { pressBack, startServer } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pick, tapBar } from "./request-forms.ts";

/**
 * The server also serves the modules in this folder. The row "Plain news" and the id `idListPlain`
 * come from there.
 */
const phones = withPhones(() => startServer(["e2e/third-party"]));

it("a third-party module finds its globals at the start: its row, tasks and taps work, and so do all other modules", async () => {
  const page = await phones.open("employee");
  const rows = await page.locator(".main-nav-li-flag").allInnerTexts();
  expect(rows).toEqual(expect.arrayContaining(["Request and Approval", "Plain news", "Payroll"]));
  // The row must keep its place right after "Request and Approval". The next line shows that it
  // was added just once, because its first and last positions are the same.
  expect(rows.indexOf("Plain news")).toBe(rows.indexOf("Request and Approval") + 1);
  expect(rows.lastIndexOf("Plain news")).toBe(rows.indexOf("Plain news"));
  // Closes the box again, so that the poll below can call this repeatedly until the text is
  // complete.
  const readNews = async () => {
    await page.click("#idListPlain");
    const text = await page.locator(".message-box").innerText();
    await page.click(".message-box button.main");
    return text;
  };
  await expect.poll(readNews).toMatch(/^Hengyuan Precision\s+林悦, it is 08:30, ready/);
  // Evaluated as a string, because TypeScript doesn't know the globals that the module sets.
  expect(await page.evaluate("globalThis.plainFound")).toEqual([4, "1.5 hours", "first task", true]);
  // third-party code can put a markdown editor into any element
  const edited = () => page.evaluate("globalThis.plainEditor.GetValue()");
  await page.evaluate(`{
    document.body.prepend(Object.assign(document.createElement("div"), { id: "plain-editor" }));
    globalThis.plainEditor = new Vexlib.UI.CMarkDownEditor({ renderTo: "plain-editor", placeHodler: "Plain" });
    plainEditor.SetValue("bold");
  }`);
  // Nothing was selected by the test, yet the button puts the marks around the word. The text area
  // and `GetValue` must agree on the result.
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
  // The id of the file input is the `stDomId` given above with `_FileUpload` added.
  await page.setInputFiles("#plain-file_FileUpload", {
    name: "a.txt",
    mimeType: "text/plain",
    buffer: Buffer.from("a"),
  });
  // The callback first asks the server for the user's own ID, and only the task that runs after
  // the answer sets the address. An ID of 1 in the address used therefore proves that the upload
  // waited for it. The `&` shows that more parameters were added to the address that the callback
  // had set.
  await expect.poll(() => page.evaluate("globalThis.plainFile")).toContain("to_id=1&");
  // the browser logs the 404 for the entry file that only our own modules have
  expect(phones.complaints()).toEqual([]);
});

it("opening a request waits for the scripts that register its type", async () => {
  const page = await phones.open("employee");
  // An expression for the page, kept as text so that it can stand alone here and also inside the
  // promise below.
  const hasType = "app.IMPL.GetCtlBmodWinMgr().IsWftExist(77777)";
  // wait until the script has loaded, because `waitForRequest` below must not find this request, but that of the next page
  await expect.poll(() => page.evaluate(hasType)).toBe(true);
  const script = /GatherFiles.*form\.js/;
  await page.route(script, async (route) => {
    // Holds the script back for a second, so that a promise that didn't wait for it would resolve
    // before the type is registered.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  // Starts listening before the reload, because the request could otherwise be over before anyone
  // waits for it.
  const isRequested = page.waitForRequest(script);
  await page.reload();
  await isRequested;
  // The script is still held back when this runs. The type is looked up only once the promise has
  // resolved, and it must be there by then.
  expect(await page.evaluate(`app.IMPL.BASE.GetWorkflowCtl().requestTypesLoadPromise.then(() => ${hasType})`)).toBe(
    true,
  );
});

it("a third-party form shows the fields that the scheme adds, and saves them: in the request and in an approval step", async () => {
  // The type number is the one that the third-party script registers. "Parking" has the form's own
  // field, while "Additional Fields" exist only in this scheme. The step adds one more field, for
  // the approver alone.
  requestStoreOf(phones.server.company).addScheme({
    name: "Parking",
    type: 77777,
    columns: {
      Parking: { Plate: "text" },
      "Additional Fields": {
        "*Phone": "text",
        Days: "double",
        Size: ["texts", ["S", "L"]],
        Price: ["formula", "iAdValues.Days * 2"],
      },
    },
    steps: [{ approverCode: "M,1", fields: { "Additional Fields": { Space: "text" } } }],
  });
  const employee = await phones.open("employee");
  // The field may hold an input or a textarea depending on its type, so both are accepted.
  const fill = (name: string, value: string) =>
    employee.fill(`${field(`Additional Fields_${name}`)} :is(input, textarea)`, value);
  await begin(employee, "Parking");
  // This field belongs to the third-party form itself, so it is found by its `name` and not
  // through `field`.
  await employee.fill("[name=Parking_Plate]", "AB-123");
  await fill("Days", "3");
  await pick(employee, "Additional Fields_Size", "L");
  // The formula multiplies the days by 2, so 3 gives 6. It is worked out in the page after the
  // input, hence the poll.
  await expect.poll(() => employee.innerText(field("Additional Fields_Price"))).toContain("6");
  // The phone number is still empty, and the star in its name makes it mandatory. The first Submit
  // must therefore show an error at that field and not send the request.
  await tapBar(employee, "Submit");
  await employee.waitForSelector(`${field("Additional Fields_*Phone")} .field-error`);
  await fill("*Phone", "555");
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");
  const manager = await phones.open("manager");
  // The callback works on the open approval form. It first checks that the employee's choice
  // arrived, then fills in the field of the step.
  await approve(manager, "Parking", async () => {
    expect(await manager.innerText(field("Additional Fields_Size"))).toContain("L");
    await manager.fill(`${field("Additional Fields_Space")} textarea`, "P7");
  });
  const { company } = phones.server;
  const [request] = requestStoreOf(company).listRequests(company.people.get(1)!, { nExportFor: 0 });
  // The request and its first decision each have a form of their own. Splitting at runs of line
  // breaks accepts both kinds of line ending and drops blank lines between sections.
  const savedLines = [request!.form, request!.decisions[0]!.form].map((form) =>
    form
      .toIni()
      .trim()
      .split(/[\r\n]+/),
  );
  // The calculated price is saved as a string along with the entered values. "Space" must be in
  // the decision's form and not in the request's, which shows that an approver's input doesn't
  // change what the employee submitted.
  expect(savedLines).toEqual([
    [
      "[Additional Fields]",
      "*Phone:STRING=555",
      "Days:FLOAT=3",
      "Size:STRING=L",
      "Price:STRING=6",
      "[Parking]",
      "Plate:STRING=AB-123",
    ],
    ["[Additional Fields]", "Space:STRING=P7"],
  ]);
});

it("with `eval` allowed, scripts run before the next line: in an entry, a task and after a tap; handlers in markup work", async () => {
  const page = await phones.open("employee");
  // Takes the real page and replaces just its policy with one that allows `eval`. The header name
  // is in lower case like the keys from `headers()`, so it overrides the existing entry and
  // doesn't add a second one.
  await page.route("**/main.html", async (route) => {
    const response = await route.fetch();
    const policy = makeContentSecurityPolicy(await response.text(), { allowEval: true });
    await route.fulfill({ response, headers: { ...response.headers(), "content-security-policy": policy } });
  });
  // each part declares a function that has the part's name, and counts its calls
  await page.route(/GatherFiles.*Part/, (route) => {
    // Takes the name from the address, so one handler serves all parts: a request for
    // `/TapPart.js` gets a script that declares `TapPart` and `nTapPart`.
    const [name] = /[A-Z][a-z]+Part/.exec(route.request().url())!;
    // In strict code run by a plain `eval`, both declarations would stay local to it. The entry
    // uses the function on its next line and the test reads the counter later, so the names must
    // really become global.
    const part = `"use strict"; let n${name} = 0; function ${name}() { n${name} += 1; }`;
    return route.fulfill({ contentType: "text/javascript", body: part });
  });
  // Each `load` is followed at once by a use of what it declares, which fails unless the script
  // has already run. The four places are the entry itself, a start task, a task for the ready page
  // and a tap. `??` keeps the list if the entry runs more than once.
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
      document.body.insertAdjacentHTML("afterbegin", '<b id="plainTap" onclick="new TapPart()">Plain</b>');
    });`;
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await page.reload();
  const used = () => page.evaluate("globalThis.usedParts?.map((one) => one?.constructor.name)");
  // Three parts plus `iMsgPnl`, which the ready task adds to the list. The list may not exist
  // during the first polls, hence the `?.` above.
  await expect.poll(used).toHaveLength(4);
  await page.click("#idListPlain");
  // The order shows that the entry runs before the start task, and that before the ready task. The
  // name of the panel's class doesn't matter, but the panel must exist by then, as an undefined
  // value has no name.
  expect(await used()).toEqual(["EntryPart", "StartPart", "ReadyPart", expect.any(String), "TapPart"]);
  await page.click("#plainTap");
  // `TapPart` was used twice, by the tap on the row and by the `onclick` in the markup.
  // `EntryPart` was used once, so the entry didn't run to that point again.
  expect(await page.evaluate("[nEntryPart, nTapPart]")).toEqual([1, 2]);
  // An error, or the `ShowNetError` in the entry, would have opened a box.
  expect(await page.locator(".message-box").count()).toBe(0);
});

it("third-party modules can use icons of the client, of their own style sheets and of their own fonts", async () => {
  const page = await phones.open("employee");
  // Covers two ways to bring an icon: a picture in `--icon`, with the class joined to `icon-` or
  // separate, and a character of a font in `::before`.
  await page.addStyleTag({
    content: `
      .icon-own, .own { --icon: url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg'/%3E"); }
      .icon-of-font::before { content: "X"; }`,
  });
  const looks = await page.evaluate(() =>
    ["icon-gear", "icon-own", "icon own", "font icon-of-font", "icon"].map((className) => {
      const icon = Object.assign(document.createElement("i"), { className });
      document.body.append(icon);
      const { color, backgroundColor, webkitMaskImage } = getComputedStyle(icon);
      // The client's icons are a background in the text colour, cut out by a mask. So both values
      // have to go together: a background without a mask would be a plain filled square.
      return [className, backgroundColor === color, webkitMaskImage !== "none"];
    }),
  );
  // The last two have no picture in `--icon`, so they must get neither background nor mask.
  // Otherwise a square would show in place of the font's character.
  expect(looks).toEqual([
    ["icon-gear", true, true],
    ["icon-own", true, true],
    ["icon own", true, true],
    ["font icon-of-font", false, false],
    ["icon", false, false],
  ]);
});

it("elements of the main list can be changed while another view shows", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  // Hidden, but still in the document. If the view were removed, `getElementById` below would
  // return null and the assignment would throw.
  await page.locator("#idListRequestAndApproval").waitFor({ state: "hidden" });
  await page.evaluate("document.getElementById('idListPlain_Text').textContent = 'Changed'");
  await pressBack(page);
  // The changed text must be visible after the return, and the row must still react to a tap.
  await page.getByText("Changed").click();
  await page.locator(".message-box").waitFor();
});

it("an entry script that always fails doesn't stop the page, even if it loads another script each time", async () => {
  const page = await phones.open("employee");
  // Each run adds a script element before it throws. If the client ran a failed entry again after
  // each newly loaded script, without a limit, this would never come to an end.
  const body = `
    document.head.append(Object.assign(document.createElement("script"), { src: "/files.json" }));
    throw new Error("always");`;
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  // The entry failed before it could register its row, while the rest of the list is there.
  expect(await page.locator("#idListPlain").count()).toBe(0);
});

it("a script may be empty or begin with an HTML comment", async () => {
  const page = await phones.open("employee");
  // JavaScript in browsers treats `<!--` as the start of a one-line comment in classic scripts, so
  // the line after it still runs.
  const texts = { "/empty.js": "", "/comment.js": "<!-- for old browsers\nglobalThis.hasRun = true;\n//-->" };
  for (const [path, body] of Object.entries(texts))
    await page.route(`**${path}`, (route) => route.fulfill({ contentType: "text/javascript", body }));
  // The loader is a global of the client and may not exist right after the page has opened.
  await expect.poll(() => page.evaluate("'TOLM' in globalThis")).toBe(true);
  // Resolves with the loader's own verdict, so an empty script that it took for a failure would
  // give false here.
  const load = (path: string) =>
    page.evaluate(`new Promise((done) => TOLM.IO.LoadJsAsync("${path}", (url, isLoaded) => done(isLoaded)))`);
  // The third value shows that the script with the comment really ran and wasn't just reported as
  // loaded.
  expect([await load("/empty.js"), await load("/comment.js"), await page.evaluate("hasRun")]).toEqual([
    true,
    true,
    true,
  ]);
  // The same must hold for an entry script, which the client loads by itself at the start. An
  // empty one is valid and must not open an error box.
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ contentType: "text/javascript", body: "" }));
  await page.reload();
  await page.getByText("Request and Approval").waitFor();
  expect(await page.locator(".message-box").count()).toBe(0);
});

it("a missing entry script is reported", async () => {
  const page = await phones.open("employee");
  await page.route(/E2E%20Plain.*entry\.js/, (route) => route.fulfill({ status: 404 }));
  await page.reload();
  // The main list still appears, so the failed entry is reported without stopping the page.
  await page.getByText("Request and Approval").waitFor();
  // Exactly one box is expected, and it names the address of the script, so that the faulty module
  // can be found.
  expect(await page.locator(".message-box").allInnerTexts()).toEqual([
    expect.stringMatching(/Uncaught exception\s+url: .*entry\.js/),
  ]);
});
