/**
 * Text that a user is typing, and other input that isn't sent yet. It survives a reload, and is restored for the same
 * user at the same host, until they log out.
 */
import { environment } from "./address.ts";
import { phone } from "./phone.ts";
import { hasLoggedOut, recordSessionEnd } from "./session-end.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "./web-storage.ts";

/** Functions that return the current input, by name. */
const sources = new Map<string, () => object>();
/** Input of the previous page whose source isn't registered yet. */
let restored: Record<string, object> = {};

export function restoreUnsavedInput(saved: object): void {
  restored = { ...saved };
}

/**
 * Registers `read` as the source of the input `name`, and returns that input if the previous page has saved it. `read`
 * is called often. It must return everything that a reload would lose, as plain JSON, and have no side effects.
 */
export function registerUnsavedInput<T extends object>(name: string, read: () => T): T | undefined {
  sources.set(name, read);
  const input = restored[name] as T | undefined;
  delete restored[name];
  return input;
}

/** Returns all unsaved input by name. Empty input is left out. */
export function collectUnsavedInput(): Record<string, object> {
  const current = [...sources].map(([name, read]) => [name, read()] as const);
  const all = Object.entries({ ...restored, ...Object.fromEntries(current) });
  return Object.fromEntries(all.filter(([, input]) => Object.keys(input).length > 0));
}

// ---- storage: `sessionStorage`. The phone app also stores a saved text, because its `sessionStorage` ends with the
// app ----

/** Identifies a user at the current host. */
export const userKey = (user: number): string =>
  `${user} ${environment.serverBase || (globalThis.location?.origin ?? "")}`;
const keyOf = (user: number): string => `input ${userKey(user)}`;

/** The latest stored input, so that the same input isn't stored again. null if the storage may have other input. */
let stored: string | null = "";

export async function readUnsavedInput(user: number): Promise<object> {
  const key = keyOf(user);
  const inTab = readSessionStorage(key);
  const saved = inTab ?? (await phone()?.readSavedText(key)) ?? "";
  stored = inTab === null ? saved : null;
  return readJson<object>(saved) ?? {};
}

/** Does nothing if the input hasn't changed. If it can't be stored, the next call tries again. */
export function saveUnsavedInput(user: number, input: object = collectUnsavedInput()): void {
  const value = Object.keys(input).length > 0 ? JSON.stringify(input) : "";
  if (hasLoggedOut() || value === stored) return;
  stored = value;
  // the phone app stores "" instead of removing the value: if it is missing, the next page reads the older saved text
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
