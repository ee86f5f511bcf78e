// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from "vitest";
import { place } from "./address.ts";
import type { Phone } from "./phone.ts";

const [author, other] = [1, 2];
/**
 * Stays outside `nextPage`, as a phone's store outlives its pages. Nothing clears it between
 * tests, so each case starts with what the earlier ones left.
 */
const values = new Map<string, string>();
let isBroken = false;

beforeEach(() => {
  isBroken = false;
  place.serverBase = "http://one.example";
});

/** A phone's store, which may be full. */
const store = {
  async readLocal(key: string) {
    if (isBroken) throw new Error("It can't be read");
    return values.get(key) ?? null;
  },
  async writeLocal(key: string, value: string) {
    // A failed write keeps the old value and reports false, whereas a failed read throws.
    if (!isBroken) values.set(key, value);
    return !isBroken;
  },
};

/** Every page has scripts of its own. */
async function nextPage(user = author) {
  // Without the reset, the imports would return modules that still hold the last page's `stored`
  // and `hasLoggedOut`. The new copies of address.ts and phone.ts need the host and the device
  // again, before keptInput uses them.
  vi.resetModules();
  (await import("./address.ts")).place.serverBase = place.serverBase;
  (await import("./phone.ts")).setPhone(device);
  const page = await import("./kept-input.ts");
  return { ...page, kept: await page.keptInput(user) };
}

let device: Phone | null;

it.each(["a tab", "a phone"])(
  "%s keeps what was typed for its author at that host, until they log out",
  async (where) => {
    device = where === "a phone" ? (store as unknown as Phone) : null;
    const first = await nextPage();
    expect(first.kept).toBeNull();
    first.keepInput(author, ["typed"]);
    expect([(await nextPage(other)).kept, (await nextPage()).kept]).toEqual([null, ["typed"]]);
    place.serverBase = "http://two.example";
    expect((await nextPage()).kept).toBeNull();
    place.serverBase = "http://one.example";
    const last = await nextPage();
    isBroken = true;
    last.logOutOfInput(author);
    // After the logout this call returns at once. Otherwise the text would be there at the next
    // login.
    last.keepInput(author, ["typed as the page ended"]);
    isBroken = false;
    expect((await nextPage()).kept).toBeNull();
  },
);

it("a phone that is full or can't be read loses nothing that it had, and goes on when there is room", async () => {
  device = store as unknown as Phone;
  await nextPage();
  const first = await nextPage();
  first.keepInput(author, ["typed"]);
  isBroken = true;
  first.keepInput(author, ["typed", "more"]);
  const second = await nextPage();
  expect(second.kept).toBeNull();
  isBroken = false;
  // The unreadable note was taken for an empty one, so empty input counts as unchanged. Writing it
  // would erase what the phone still has.
  second.keepInput(author, null);
  const third = await nextPage();
  expect(third.kept).toEqual(["typed"]);
  isBroken = true;
  third.keepInput(author, ["other"]);
  await Promise.resolve();
  isBroken = false;
  await vi.waitFor(async () => {
    // `stored` is reset only some microtasks after a failed write. Until then the same text counts
    // as kept, so the call is repeated.
    third.keepInput(author, ["other"]);
    expect((await nextPage()).kept).toEqual(["other"]);
  });
});
