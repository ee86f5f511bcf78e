/**
 * Text that a user is typing, and other input that isn't sent yet. It survives a reload, and is restored for the same
 * user at the same host, until they log out.
 */
import { environment } from "./address.ts";
import { phone } from "./phone.ts";
import { hasLoggedOut, recordSessionEnd } from "./session-end.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "./web-storage.ts";

/** Functions that return the current input, by name. */
const inputReaderByName = new Map<string, () => object>();
/** Input of the previous page whose source isn't registered yet. */
let restoredInput: Record<string, object> = {};

export function setRestoredInput(savedInput: object): void {
  restoredInput = { ...savedInput };
}

/**
 * Registers `read` as the source of the input `name`, and returns that input if the previous page has saved it. `read`
 * is called often. It must return everything that a reload would lose, as plain JSON, and have no side effects.
 */
export function registerAndRestoreInput<T extends object>(name: string, readInput: () => T): T | undefined {
  inputReaderByName.set(name, readInput);
  const input = restoredInput[name] as T | undefined;
  delete restoredInput[name];
  return input;
}

/** Returns all unsaved input by name. Empty input is left out. */
export function collectUnsavedInput(): Record<string, object> {
  const currentInput = [...inputReaderByName].map(([name, read]) => [name, read()] as const);
  const allInput = Object.entries({ ...restoredInput, ...Object.fromEntries(currentInput) });
  return Object.fromEntries(allInput.filter(([, input]) => Object.keys(input).length > 0));
}

// ---- storage: `sessionStorage`. The phone app also stores a saved text, because its `sessionStorage` ends with the
// app ----

/** Identifies a user at the current host. */
export const userKeyOf = (userId: number): string =>
  `${userId} ${environment.serverBaseUrl || (globalThis.location?.origin ?? "")}`;
const storageKeyOf = (userId: number): string => `input ${userKeyOf(userId)}`;

/** The latest stored input, so that the same input isn't stored again. null if the storage may have other input. */
let lastStoredText: string | null = "";

export async function readUnsavedInput(userId: number): Promise<object> {
  const key = storageKeyOf(userId);
  const textInSessionStorage = readSessionStorage(key);
  const savedText = textInSessionStorage ?? (await phone()?.readSavedText(key)) ?? "";
  lastStoredText = textInSessionStorage === null ? savedText : null;
  return readJson<object>(savedText) ?? {};
}

/** Does nothing if the input hasn't changed. If it can't be stored, the next call tries again. */
export function saveUnsavedInput(userId: number, input: object = collectUnsavedInput()): void {
  const serializedInput = Object.keys(input).length > 0 ? JSON.stringify(input) : "";
  if (hasLoggedOut() || serializedInput === lastStoredText) return;
  lastStoredText = serializedInput;
  // the phone app stores "" instead of removing the value: if it is missing, the next page reads the older saved text
  const isInSessionStorage = writeSessionStorage(
    storageKeyOf(userId),
    serializedInput === "" && !phone() ? null : serializedInput,
  );
  void Promise.resolve(phone()?.writeSavedText(storageKeyOf(userId), serializedInput) ?? isInSessionStorage).then(
    (isStored) => {
      if (!isStored) lastStoredText = null;
    },
  );
}

/** Called when the user logs out. Later calls of `saveUnsavedInput` have no effect. */
export function discardUnsavedInput(userId: number): void {
  lastStoredText = null;
  saveUnsavedInput(userId, {});
  recordSessionEnd("loggedOut");
}
