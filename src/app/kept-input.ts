/**
 * What somebody was typing when their page ended. It waits for the same user at the same host, whoever else logs in
 * meanwhile, and is gone after logging out. The tab has it at once, and the next page takes it from there. A phone ends its
 * app without a word, and the tab with it: there it waits in a note, too.
 */
import { place } from "./address.ts";
import { readInTab, writeInTab } from "./page-store.ts";
import { phone } from "./phone.ts";

const endKey = "sessionEnded";
const nextPageKey = "nextPage";

const keyOf = (user: number): string => `input ${user} ${place.serverBase || (globalThis.location?.origin ?? "")}`;

/** What has been given to the store that lasts longest; null when nobody knows whether it has that. */
let stored: string | null = "";
let hasLoggedOut = false;
let isSessionOver = false;

/** null when there is nothing, and when nobody can tell: then it stays as it is until something else is typed. */
export async function keptInput(user: number): Promise<unknown> {
  const key = keyOf(user);
  const inTab = readInTab(key);
  const kept = inTab ?? (await phone()?.readNote(key)) ?? "";
  stored = inTab === null ? kept : null;
  try {
    return kept === "" ? null : JSON.parse(kept);
  } catch {
    return null;
  }
}

/** null when there is nothing. Call it as often as you like; what could not be kept is tried again by the next call. */
export function keepInput(user: number, input: unknown): void {
  const value = input === null ? "" : JSON.stringify(input);
  if (hasLoggedOut || value === stored) return;
  stored = value;
  // on a phone the note would count where the tab has nothing
  const isInTab = writeInTab(keyOf(user), value === "" && !phone() ? null : value);
  void Promise.resolve(phone()?.writeNote(keyOf(user), value) ?? isInTab).then((isKept) => {
    if (!isKept) stored = null;
  });
}

/** From here on this page keeps nothing more. */
export function logOutOfInput(user: number): void {
  stored = null;
  keepInput(user, null);
  hasLoggedOut = true;
}

// ---- for the page that comes next in this tab ----

/** Without it the app has been started anew, and nobody expects to be where they were. */
export const noteNextPage = (): void => void writeInTab(nextPageKey, "true");
export const isNextPage = (): boolean => readInTab(nextPageKey) === "true";
export const forgetNextPage = (): void => void writeInTab(nextPageKey, null);

/** Tells the login page why the user is there. */
export function noteSessionEnd(): void {
  isSessionOver = true;
  writeInTab(endKey, hasLoggedOut ? null : "true");
}
export const forgetSessionEnd = (): void => void writeInTab(endKey, null);
export const hasSessionEnded = (): boolean => readInTab(endKey) === "true";
/** The page is on its way to the login: nothing more is asked for its user. */
export const hasEnded = (): boolean => hasLoggedOut || isSessionOver;
