/**
 * Text that a user is typing, and other input that isn't sent yet. It survives the page, and is restored for the same user
 * at the same host, until they log out.
 */
import { environment } from "./address.ts";
import { phone } from "./phone.ts";
import { hasLoggedOut, recordSessionEnd } from "./session-end.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "./web-storage.ts";

/** Functions that read the current input, by the name of the place where it is typed. */
const sources = new Map<string, () => object>();
/** Input of the previous page that no source has taken yet. */
let restored: Record<string, object> = {};

export function restoreUnsavedInput(saved: object): void {
  restored = { ...saved };
}

/**
 * Returns the restored input of `name`. From then on `read` is called often: it must return everything that would be lost
 * with the page, as plain JSON, without side effects.
 */
export function registerUnsavedInput<T extends object>(name: string, read: () => T): T | undefined {
  sources.set(name, read);
  const own = restored[name] as T | undefined;
  delete restored[name];
  return own;
}

/** Returns the input by name. Empty input is left out. */
export function collectUnsavedInput(): Record<string, object> {
  const current = [...sources].map(([name, read]) => [name, read()] as const);
  const all = Object.entries({ ...restored, ...Object.fromEntries(current) });
  return Object.fromEntries(all.filter(([, input]) => Object.keys(input).length > 0));
}

// ---- storage: the tab's, and in the phone app a saved text, too, because the tab ends with the app ----

/** Identifies a user at the current host. */
export const userKey = (user: number): string =>
  `${user} ${environment.serverBase || (globalThis.location?.origin ?? "")}`;
const keyOf = (user: number): string => `input ${userKey(user)}`;

/** What the most durable storage contains; null if unknown. */
let stored: string | null = "";

export async function readUnsavedInput(user: number): Promise<object> {
  const key = keyOf(user);
  const inTab = readSessionStorage(key);
  const saved = inTab ?? (await phone()?.readSavedText(key)) ?? "";
  stored = inTab === null ? saved : null;
  return readJson<object>(saved) ?? {};
}

/** Cheap if nothing has changed. If the input can't be stored, the next call tries again. */
export function saveUnsavedInput(user: number, input: object = collectUnsavedInput()): void {
  const value = Object.keys(input).length > 0 ? JSON.stringify(input) : "";
  if (hasLoggedOut() || value === stored) return;
  stored = value;
  // in the phone app the tab keeps an empty value: without one, the next page would read the older saved text
  const isInTab = writeSessionStorage(keyOf(user), value === "" && !phone() ? null : value);
  void Promise.resolve(phone()?.writeSavedText(keyOf(user), value) ?? isInTab).then((isStored) => {
    if (!isStored) stored = null;
  });
}

/** Called when the user logs out. Later calls of `saveUnsavedInput` have no effect. */
export function discardUnsavedInput(user: number): void {
  stored = null;
  saveUnsavedInput(user, {});
  recordSessionEnd("loggedOut");
}
