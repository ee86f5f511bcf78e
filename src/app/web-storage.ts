/**
 * Values are stored in `localStorage`. If that is full, `sessionStorage` keeps them at least until the tab is closed.
 */
const stores = [() => localStorage, () => sessionStorage];

function attempt<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch {
    return undefined; // the storage is full, switched off or damaged
  }
}

/** Returns null for invalid JSON. */
export const readJson = <T>(text: string | null): T | null => attempt(() => JSON.parse(text ?? "")) ?? null;

/** Returns "" if there is no value. */
export const readLocalStorage = (key: string): string =>
  stores.map((store) => attempt(() => store().getItem(key))).find(Boolean) ?? "";

export function writeLocalStorage(key: string, value: string): void {
  // first removes the old value: this frees its space, and the old value isn't read if the new one can't be stored
  for (const store of stores) attempt(() => store().removeItem(key));
  if (value !== "") stores.some((store) => attempt(() => [store().setItem(key, value)]));
}

/** Returns null if there is no value. */
export const readSessionStorage = (key: string): string | null => attempt(() => sessionStorage.getItem(key)) ?? null;

/** null removes the value. Returns false if it can't be stored. */
export function writeSessionStorage(key: string, value: string | null): boolean {
  // first removes the old value, so that it isn't read if the new one can't be stored
  attempt(() => sessionStorage.removeItem(key));
  return value === null || attempt(() => [sessionStorage.setItem(key, value)]) !== undefined;
}

/** A flag that the next pages in this tab can read. */
export const sessionFlag = (key: string) => ({
  get isSet(): boolean {
    return readSessionStorage(key) === "true";
  },
  set(isSet = true): void {
    writeSessionStorage(key, isSet ? "true" : null);
  },
});
