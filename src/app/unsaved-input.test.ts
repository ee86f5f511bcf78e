// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from "vitest";
import { environment } from "./address.ts";
import type { Phone } from "./phone.ts";

const [author, other] = [1, 2];
/**
 * Lives outside the modules under test, so it survives both `vi.resetModules` and
 * `sessionStorage.clear`, as the storage of a phone would.
 */
const savedTexts = new Map<string, string>();
let isFull = false;
let device: Phone | null;

beforeEach(() => {
  isFull = false;
  device = null;
  environment.serverBaseUrl = "http://one.example";
});

const store = {
  readSavedText: async (name: string) => savedTexts.get(name) ?? "",
  async writeSavedText(name: string, text: string) {
    // Removing a text works even when the phone is full. The first test needs this: it discards
    // the input while `isFull` is set.
    if (text === "") savedTexts.delete(name);
    else if (!isFull) savedTexts.set(name, text);
    return text === "" || !isFull;
  },
} as unknown as Phone;

/** Simulates the next page, which loads all modules again. */
async function nextPage(user = author) {
  // Without the reset, the import would return the same module with its old `lastStoredText`. The
  // reset also renews the address and phone modules, so host and device must be set again before
  // input is read.
  vi.resetModules();
  (await import("./address.ts")).environment.serverBaseUrl = environment.serverBaseUrl;
  (await import("./phone.ts")).setPhone(device);
  const page = await import("./unsaved-input.ts");
  return { ...page, kept: await page.readUnsavedInput(user) };
}

/** Simulates a restart of the phone app, after which `sessionStorage` is empty. */
function nextStart() {
  sessionStorage.clear();
  return nextPage();
}

it.each([
  ["the next page of a browser", null, nextPage],
  ["the next start of the phone app", store, nextStart],
])("%s restores input only for the same user and host, until they log out", async (_, givenDevice, next) => {
  device = givenDevice;
  const first = await nextPage();
  expect(first.kept).toEqual({});
  first.saveUnsavedInput(author, ["typed"]);
  expect([(await nextPage(other)).kept, (await next()).kept]).toEqual([{}, ["typed"]]);
  environment.serverBaseUrl = "http://two.example";
  expect((await nextPage()).kept).toEqual({});
  environment.serverBaseUrl = "http://one.example";
  const last = await nextPage();
  isFull = true;
  last.discardUnsavedInput(author);
  // The logout is already recorded, so this save must change nothing.
  last.saveUnsavedInput(author, ["typed as the page ended"]);
  expect((await next()).kept).toEqual({});
});

it("a full phone keeps the stored input, and stores the new one when there is space", async () => {
  device = store;
  (await nextPage()).saveUnsavedInput(author, ["typed"]);
  isFull = true;
  (await nextPage()).saveUnsavedInput(author, ["typed", "more"]);
  // `sessionStorage` took both entries, but the full phone still has only the first. A new page
  // reads `sessionStorage` first; a new start finds it empty and falls back to the phone.
  expect([(await nextPage()).kept, (await nextStart()).kept]).toEqual([["typed", "more"], ["typed"]]);
  const page = await nextPage();
  page.saveUnsavedInput(author, ["other"]);
  isFull = false;
  // The failed write resets `lastStoredText` only in a promise callback. The first save in here
  // can therefore still be skipped as unchanged, so it is repeated until one reaches the phone.
  await vi.waitFor(async () => {
    page.saveUnsavedInput(author, ["other"]);
    expect((await nextStart()).kept).toEqual(["other"]);
  });
});

it("input that the phone couldn't store before a reload is restored and stored by the next page", async () => {
  device = store;
  isFull = true;
  (await nextPage()).saveUnsavedInput(author, ["typed as the page ended"]);
  isFull = false;
  const next = await nextPage();
  // The text came from `sessionStorage`, so `lastStoredText` is null and saving the same input
  // again isn't skipped. That is how it gets to the phone.
  next.saveUnsavedInput(author, next.kept);
  expect((await nextStart()).kept).toEqual(["typed as the page ended"]);
});
