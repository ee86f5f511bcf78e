/**
 * What people have begun to type is held by the places where they type it, and outlives the page with them. It waits for the
 * same user at the same host, whoever else logs in meanwhile, and is gone after logging out.
 */
import { environment } from "./address.ts";
import { phone } from "./phone.ts";
import { hasLoggedOut, recordSessionEnd } from "./session-end.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "./web-storage.ts";

const places = new Map<string, () => object>();
/** What the page before has left, until its place is there. */
let left: Record<string, object> = {};

export function restoreUnsavedInput(kept: object): void {
  left = { ...kept };
}

/**
 * A place that is there now: it takes what waits for it. `held` tells at any time what would be lost with the page, as
 * plain JSON, and changes nothing.
 */
export function registerUnsavedInput<T extends object>(place: string, held: () => T): T | undefined {
  places.set(place, held);
  const mine = left[place] as T | undefined;
  delete left[place];
  return mine;
}

/** By its places; those that hold nothing are left out. */
export function collectUnsavedInput(): Record<string, object> {
  const held = [...places].map(([place, ask]) => [place, ask()] as const);
  const all = Object.entries({ ...left, ...Object.fromEntries(held) });
  return Object.fromEntries(all.filter(([, input]) => Object.keys(input).length > 0));
}

// ---- from page to page: the tab has it at once; a phone ends its app, and the tab with it, so a note has it, too ----

/** What somebody leaves here is theirs at this host alone. */
export const userKey = (user: number): string =>
  `${user} ${environment.serverBase || (globalThis.location?.origin ?? "")}`;
const keyOf = (user: number): string => `input ${userKey(user)}`;

/** What has been given to the store that lasts longest; null when nobody knows whether it has that. */
let stored: string | null = "";

/** Empty also when nobody can tell: then it stays as it is until something else is typed. */
export async function readUnsavedInput(user: number): Promise<object> {
  const key = keyOf(user);
  const inTab = readSessionStorage(key);
  const kept = inTab ?? (await phone()?.readNote(key)) ?? "";
  stored = inTab === null ? kept : null;
  return readJson<object>(kept) ?? {};
}

/** Call it as often as you like; what could not be kept is tried again by the next call. */
export function saveUnsavedInput(user: number, input: object = collectUnsavedInput()): void {
  const value = Object.keys(input).length > 0 ? JSON.stringify(input) : "";
  if (hasLoggedOut() || value === stored) return;
  stored = value;
  // on a phone the note would count where the tab has nothing
  const isInTab = writeSessionStorage(keyOf(user), value === "" && !phone() ? null : value);
  void Promise.resolve(phone()?.writeNote(keyOf(user), value) ?? isInTab).then((isKept) => {
    if (!isKept) stored = null;
  });
}

/** From here on this page keeps nothing more. */
export function discardUnsavedInput(user: number): void {
  stored = null;
  saveUnsavedInput(user, {});
  recordSessionEnd("loggedOut");
}
