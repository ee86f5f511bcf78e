/** Phones with an old web view that can't be updated: iOS 15, and Android without an app store. */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

/** Runs in the page. Removes functions that old web views don't have. */
function removeNewerFeatures(): void {
  // Static functions are removed from their constructor, but array methods from the prototype,
  // where arrays look them up.
  const newer: [owner: object, names: string[]][] = [
    [URL, ["canParse", "parse"]],
    [AbortSignal, ["timeout", "any"]],
    [Array.prototype, ["with", "toSorted", "toReversed", "toSpliced"]],
    [Promise, ["withResolvers", "try"]],
    [Object, ["groupBy"]],
  ];
  // `Reflect.deleteProperty` also succeeds for a name that this browser doesn't have, so the list
  // may name functions newer than the browser.
  for (const [owner, names] of newer) for (const name of names) Reflect.deleteProperty(owner, name);
}

it("an old web view starts the client and shows Markdown", async () => {
  const { company } = phones.server;
  const [request] = requestStoreOf(company).listRequests(company.people.get(1)!, {
    nExportFor: 0,
    nState: RequestState.submitted,
  });
  // Goes straight into the server's store, in the thread of the first submitted request. The page
  // opens the first record marked "Submitted" further down to find it.
  request!.thread.addPost(company.people.get(2)!, {
    content: "![a](/images/msg/avatar.png) **read me**, www.example.com",
  });
  // Opens a plain JSON file first, because the init script and the route only affect what loads
  // after they are set. The client itself starts at the later `goto`.
  const { page, context } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  await context.addInitScript(removeNewerFeatures);
  // An unknown unit makes a declaration invalid: `100dvh` becomes `100newer`, which the browser
  // ignores as an old one ignores `dvh`.
  await context.route("**/*.css", async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replaceAll("dvh", "newer") });
  });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  await page.waitForSelector(".markdown-body strong >> text=read me");
  expect(phones.complaints()).toEqual([]);
});

it("no script has a lookbehind in a regular expression, which old web views can't parse", () => {
  const files = readdirSync("dist", { recursive: true, encoding: "utf8" }).filter((file) => file.endsWith(".js"));
  // dist also has the scripts of the previous build, for pages that are still open
  const built = new Set(JSON.parse(readFileSync("dist/files.json", "utf8")).map(({ file }: { file: string }) => file));
  // Scripts outside `mobile/assets` are checked in any case, those inside it only if `files.json`
  // lists them.
  const scripts = files.filter((file) => !file.startsWith("mobile/assets") || built.has(file));
  // Matches `(?<=` and `(?<!`, but not a named group such as `(?<year>`.
  const invalid = scripts.filter((file) => /\(\?<[=!]/.test(readFileSync(join("dist", file), "utf8")));
  // The minimum number of scripts keeps an empty or incomplete `dist` from passing; `invalid`
  // names the files at fault.
  expect([scripts.length > 20, invalid]).toEqual([true, []]);
});
