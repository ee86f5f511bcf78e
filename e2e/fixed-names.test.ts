/** Checks names that only third-party pages and modules use. */
import { afterAll, beforeAll, expect, it } from "vitest";
import { readFixedNames } from "../scripts/fixed-names.ts";
import type { PracticeServer } from "../server/practice.ts";
import { closeBrowser, startServer } from "./harness.ts";
import { hostOf, logIn, PhoneApp } from "./phone-app.ts";

let server: PracticeServer;
let app: PhoneApp;
beforeAll(async () => {
  server = await startServer();
  app = await PhoneApp.install();
});
afterAll(async () => {
  await app.remove();
  await closeBrowser();
  await server.close();
});

// runs in the phone app, which has all globals of a browser and additional ones
it("all documented names for third-party code are on the page, and each function can be replaced alone", async () => {
  const page = await app.start();
  await logIn(page, hostOf(server), "admin");
  const lists = await readFixedNames();
  // Each holder is source text. As the body of an arrow function it is evaluated only when called,
  // inside the `try` of the script below, so a holder that can't be reached returns its own name
  // instead of stopping the whole check.
  const holders = lists.map(({ holder }) => `() => ${holder}`);
  // Runs `check` on each list inside the page and returns the names it reports, as `holder.name`.
  // The script is a string because holders and checks are inserted as source code. Holder
  // expressions can also use its constant `models`.
  const checkEachHolder = (check: string) =>
    page.evaluate(`(() => {
      const models = globalThis.app?.IMPL?.BASE?.GetMdlMgr?.();
      const holders = [${holders}];
      const check = ${check};
      return ${JSON.stringify(lists)}.flatMap(({ holder, names }, index) => {
        try {
          return check(holders[index](), names).map((name) => holder + "." + name);
        } catch {
          return [holder];
        }
      });
    })()`);
  // A lower-case name may exist with the value undefined, but a capitalized one must also have a
  // value.
  const missingNames = () =>
    checkEachHolder(`(found, names) => {
      const isMissing = (name) => !(name in found) || (/^[A-Z]/.test(name) && found[name] === undefined);
      return names.filter(isMissing);
    }`);
  // With an empty list both checks below would pass without testing anything.
  expect(lists.length).toBeGreaterThan(100);
  // wait, because messages and the views of modules create their globals after the main list
  await expect.poll(missingNames, { timeout: 60_000 }).toEqual([]);

  // otherwise a replacement that calls the other function would call itself without end
  const namesReplacedWithAnother = checkEachHolder(`(found, names) => {
    const functionNames = names.filter((name) => typeof found[name] === "function");
    return functionNames.flatMap((name) => {
      const original = found[name];
      const replacement = () => {};
      found[name] = replacement;
      const others = functionNames.filter((other) => other !== name && found[other] === replacement);
      found[name] = original;
      return others;
    });
  }`);
  expect(await namesReplacedWithAnother).toEqual([]);
});

it("the address contains the name of the visible view", async () => {
  const page = await app.start();
  const isAt = (name: string) => expect.poll(() => new URL(page.url()).hash).toBe(name);
  await isAt("#Main");
  for (const [row, name] of [
    ["#idListIMsgItem", "#IMsgMain"],
    ["#idListRequestAndApproval", "#WorkFlowMain"],
    ["text=Information Publishing", "#InfoPubMain"],
  ] as const) {
    // Each round starts and ends on the main list, where the next row can be clicked.
    await page.click(row);
    await isAt(name);
    await app.pressBack();
    await isAt("#Main");
  }
});
