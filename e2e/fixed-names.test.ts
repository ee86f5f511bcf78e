/** Pages and modules of others call these names. Nothing else here would tell that one has gone. */
import { readFileSync } from "node:fs";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";

const phones = withPhones();

const namesIn = (cell: string): string[] => [...cell.matchAll(/`([^`]+)`/g)].map(([, name]) => name!);

/** The tables of docs/fixed-names.md: what has the names, and the names. */
const rows = [...readFileSync("docs/fixed-names.md", "utf8").matchAll(/^\| (`.+?) \| (`.+) \|$/gm)];
const tables = rows.flatMap(([, holders = "", names = ""]) =>
  namesIn(holders).map((holder) => ({ holder, names: namesIn(names) })),
);

it("every name that is promised to others is on the page", async () => {
  const page = await phones.open("admin");
  const holders = tables.map(({ holder }) => `() => ${holder}`);
  const vanished = () =>
    page.evaluate(`(() => {
      const models = globalThis.app?.IMPL?.BASE?.GetMdlMgr?.();
      const holders = [${holders}];
      const lacks = (holder, name) => !(name in holder) || (/^[A-Z]/.test(name) && holder[name] === undefined);
      return ${JSON.stringify(tables)}.flatMap(({ holder, names }, place) => {
        try {
          const found = holders[place]();
          return names.filter((name) => lacks(found, name)).map((name) => holder + "." + name);
        } catch {
          return [holder];
        }
      });
    })()`);
  expect(tables.length).toBeGreaterThan(100);
  // messages and the views of modules bring theirs after the main list
  await expect.poll(vanished, { timeout: 60_000 }).toEqual([]);
});
