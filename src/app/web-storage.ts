/** What a page of the app leaves for the next ones. Where its store is full, the tab keeps it until the app ends. */
const stores = [() => localStorage, () => sessionStorage];

function attempt<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch {
    return undefined; // full, switched off or damaged
  }
}

/** What has been kept as JSON; null when there is nothing that can be read. */
export const readJson = <T>(text: string | null): T | null => attempt(() => JSON.parse(text ?? "")) ?? null;

/** "" when there is nothing. */
export const readLocalStorage = (key: string): string =>
  stores.map((store) => attempt(() => store().getItem(key))).find(Boolean) ?? "";

export function writeLocalStorage(key: string, value: string): void {
  // what stood there gives its room back, and is never taken for the new one
  for (const store of stores) attempt(() => store().removeItem(key));
  if (value !== "") stores.some((store) => attempt(() => [store().setItem(key, value)]));
}

/** null when there is nothing. */
export const readSessionStorage = (key: string): string | null => attempt(() => sessionStorage.getItem(key)) ?? null;

/** For the next page in this tab alone; null takes it away. false when it could not be kept. */
export function writeSessionStorage(key: string, value: string | null): boolean {
  // without room for the new one, the old one must not be taken for it
  attempt(() => sessionStorage.removeItem(key));
  return value === null || attempt(() => [sessionStorage.setItem(key, value)]) !== undefined;
}

/** A word for the next pages in this tab. */
export const sessionFlag = (key: string) => ({
  get isSet(): boolean {
    return readSessionStorage(key) === "true";
  },
  set(isSet = true): void {
    writeSessionStorage(key, isSet ? "true" : null);
  },
});
