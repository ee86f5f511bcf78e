/** Third-party pages and modules call these names. No other test would notice a missing one. */
import { afterAll, beforeAll, expect, it } from "vitest";
import { fixedNames } from "../scripts/fixed-names.ts";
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

// in the phone app, which has all globals of a browser and those of the phone
it("all documented names for third-party code are on the page", async () => {
  const page = await app.start();
  await logIn(page, hostOf(server), "admin");
  const lists = await fixedNames();
  const holders = lists.map(({ holder }) => `() => ${holder}`);
  const vanished = () =>
    page.evaluate(`(() => {
      const models = globalThis.app?.IMPL?.BASE?.GetMdlMgr?.();
      const holders = [${holders}];
      const lacks = (holder, name) => !(name in holder) || (/^[A-Z]/.test(name) && holder[name] === undefined);
      return ${JSON.stringify(lists)}.flatMap(({ holder, names }, place) => {
        try {
          const found = holders[place]();
          return names.filter((name) => lacks(found, name)).map((name) => holder + "." + name);
        } catch {
          return [holder];
        }
      });
    })()`);
  expect(lists.length).toBeGreaterThan(100);
  // messages and the views of modules add theirs after the main list
  await expect.poll(vanished, { timeout: 60_000 }).toEqual([]);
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
    await page.click(row);
    await isAt(name);
    await app.pressBack();
    await isAt("#Main");
  }
});
