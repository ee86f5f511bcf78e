/**
 * Values are stored in `localStorage`. If that is full, `sessionStorage` keeps them at least until the tab is closed.
 */
const webStorageGetters = [() => localStorage, () => sessionStorage];

function tryOrUndefined<T>(action: () => T): T | undefined {
  try {
    return action();
  } catch {
    return undefined; // the storage is full, switched off or damaged
  }
}

/** Returns null for invalid JSON. */
export const readJson = <T>(text: string | null): T | null => tryOrUndefined(() => JSON.parse(text ?? "")) ?? null;

/** Returns the stored text, or "" if neither storage has one. */
export const readLocalStorage = (key: string): string =>
  webStorageGetters.map((getStorage) => tryOrUndefined(() => getStorage().getItem(key))).find(Boolean) ?? "";

export function writeLocalStorage(key: string, value: string): void {
  // first removes the old value: this frees its space, and the old value isn't read if the new one can't be stored
  for (const getStorage of webStorageGetters) tryOrUndefined(() => getStorage().removeItem(key));
  if (value !== "") webStorageGetters.some((getStorage) => tryOrUndefined(() => [getStorage().setItem(key, value)]));
}

/** Returns null if there is no value. */
export const readSessionStorage = (key: string): string | null =>
  tryOrUndefined(() => sessionStorage.getItem(key)) ?? null;

/** null removes the value. Returns false if it can't be stored. */
export function writeSessionStorage(key: string, value: string | null): boolean {
  // first removes the old value, so that it isn't read if the new one can't be stored
  tryOrUndefined(() => sessionStorage.removeItem(key));
  return value === null || tryOrUndefined(() => [sessionStorage.setItem(key, value)]) !== undefined;
}

/** A flag that the next pages in this tab can read. */
export const makeSessionFlag = (key: string) => ({
  get isSet(): boolean {
    return readSessionStorage(key) === "true";
  },
  setFlag(isFlagSet = true): void {
    writeSessionStorage(key, isFlagSet ? "true" : null);
  },
});
