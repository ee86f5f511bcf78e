/** Phones that get no newer web view: iOS 15, and Android without its maker's store. */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { requestsOf, State } from "../server/requests.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

/** What the browser of these tests has and they don't. */
function forgetNews(): void {
  const newer: [owner: object, names: string[]][] = [
    [URL, ["canParse", "parse"]],
    [AbortSignal, ["timeout", "any"]],
    [Array.prototype, ["with", "toSorted", "toReversed", "toSpliced"]],
    [Promise, ["withResolvers", "try"]],
    [Object, ["groupBy"]],
  ];
  for (const [owner, names] of newer) for (const name of names) Reflect.deleteProperty(owner, name);
}

it("start the client, and read what people wrote", async () => {
  const { company } = phones.server;
  const [request] = requestsOf(company).list(company.people.get(1)!, { nExportFor: 0, nState: State.submitted });
  request!.thread.post(company.people.get(2)!, {
    content: "![a](/images/msg/avatar.png) **read me**, www.example.com",
  });
  const { page, context } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  await context.addInitScript(forgetNews);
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

it("can read every script: they know no look behind in patterns", () => {
  const files = readdirSync("dist", { recursive: true, encoding: "utf8" }).filter((file) => file.endsWith(".js"));
  // beside this build's lie those of the one before, for pages that are open
  const built = new Set(JSON.parse(readFileSync("dist/files.json", "utf8")).map(({ file }: { file: string }) => file));
  const scripts = files.filter((file) => !file.startsWith("mobile/assets") || built.has(file));
  const unreadable = scripts.filter((file) => /\(\?<[=!]/.test(readFileSync(join("dist", file), "utf8")));
  expect([scripts.length > 20, unreadable]).toEqual([true, []]);
});
