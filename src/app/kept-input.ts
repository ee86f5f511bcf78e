/**
 * What somebody was typing when their page ended. It waits for the same user at the same host, whoever else logs in
 * meanwhile, and is gone after logging out. A phone ends its app without a word, and the tab with it: there it waits in
 * the phone's own store.
 */
import { place } from "./address.ts";
import { readInPage, writeInPage } from "./page-store.ts";
import { phone } from "./phone.ts";

const endKey = "sessionEnded";
const nextPageKey = "nextPage";

function tabStorage(): Storage | null {
  try {
    return globalThis.sessionStorage ?? null;
  } catch {
    return null; // switched off
  }
}

function writeInTab(key: string, value: string): boolean {
  try {
    if (value === "") tabStorage()?.removeItem(key);
    else tabStorage()?.setItem(key, value);
    return true;
  } catch {
    return false; // full
  }
}

const keyOf = (user: number): string => `input ${user} ${place.serverBase || (globalThis.location?.origin ?? "")}`;

/** The phone may be unable to take away what it has: that counts only under this mark, which logging out removes. */
const markKeyOf = (key: string): string => `mark of ${key}`;
const markOf = (key: string): string => readInPage(markKeyOf(key));

async function read(key: string): Promise<string> {
  const device = phone();
  if (!device) return tabStorage()?.getItem(key) ?? "";
  const mark = markOf(key);
  if (mark !== "") {
    const value = (await device.readLocal(key)) ?? "";
    return value.startsWith(mark) ? value.slice(mark.length) : "";
  }
  writeInPage(markKeyOf(key), `${Date.now()} `);
  return "";
}

/** In a tab it is done at once: the page may be ending. */
const write = async (key: string, value: string): Promise<boolean> =>
  phone()?.writeLocal(key, value && markOf(key) + value) ?? writeInTab(key, value);

/** As it has been given to the store; null when that could not keep it. */
let stored: string | null = "";
let hasLoggedOut = false;

/** null when there is nothing, and when nobody can tell: then it stays as it is until something else is typed. */
export async function keptInput(user: number): Promise<unknown> {
  try {
    stored = await read(keyOf(user));
    return stored === "" ? null : JSON.parse(stored);
  } catch {
    stored = "";
    return null;
  }
}

/** null when there is nothing. Call it as often as you like; what could not be kept is tried again by the next call. */
export function keepInput(user: number, input: unknown): void {
  const value = input === null ? "" : JSON.stringify(input);
  if (hasLoggedOut || value === stored) return;
  stored = value;
  void write(keyOf(user), value).then((isKept) => {
    if (!isKept) stored = null;
  });
}

/** From here on this page keeps nothing more. */
export function logOutOfInput(user: number): void {
  if (phone()) writeInPage(markKeyOf(keyOf(user)), "");
  keepInput(user, null);
  hasLoggedOut = true;
}

// ---- for the page that comes next in this tab ----

/** Without it the app has been started anew, and nobody expects to be where they were. */
export const noteNextPage = (): void => void writeInTab(nextPageKey, "true");
export const isNextPage = (): boolean => tabStorage()?.getItem(nextPageKey) === "true";
export const forgetNextPage = (): void => void writeInTab(nextPageKey, "");

/** Tells the login page why the user is there. */
export const noteSessionEnd = (): void => void writeInTab(endKey, hasLoggedOut ? "" : "true");
export const forgetSessionEnd = (): void => void writeInTab(endKey, "");
export const hasSessionEnded = (): boolean => tabStorage()?.getItem(endKey) === "true";
