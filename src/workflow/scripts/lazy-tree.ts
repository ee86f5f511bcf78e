/** Copies of the page's config trees inside the interpreter. They are read while a script uses them. */
import { type Dictionary, type KeyNode, makeDictionary, type StoredValue } from "../../core/config-node.ts";
import type { KeyOnPage, TreesOnPage } from "./tree-json.ts";

/** `read` returns an entry as JSON, or without a name all entries. */
function makeLazyTable<J, T>(read: (name?: string) => string | undefined, toEntry: (json: J) => T): Dictionary<T> {
  const table = makeDictionary<T>();
  // Keeps what was fetched by name, so that reading a subkey twice gives the same object,
  // including the script's changes to it.
  const entriesReadSingly = makeDictionary<T>();
  let isComplete = false;
  function readEntry(name: string): T | undefined {
    // A name that the page doesn't know isn't remembered, so it is asked for again next time.
    const json = name in entriesReadSingly ? undefined : read(name);
    if (json !== undefined) entriesReadSingly[name] = toEntry(JSON.parse(json));
    return entriesReadSingly[name];
  }
  function readAll(): void {
    if (isComplete) return;
    isComplete = true;
    // Entries fetched earlier take precedence over fresh copies, or changes to a subkey that the
    // script already holds would be lost.
    for (const [name, json] of JSON.parse(read()!) as [string, J][])
      table[name] = entriesReadSingly[name] ?? toEntry(json);
  }
  // A change must come after the complete read, which would otherwise overwrite a new value or
  // bring back a deleted entry.
  const afterReadingAll =
    <A extends unknown[], R>(operation: (...args: A) => R) =>
    (...args: A): R => {
      readAll();
      return operation(...args);
    };
  return new Proxy(table, {
    get: (_, name: string) => (isComplete ? table[name] : readEntry(name)),
    set: afterReadingAll(Reflect.set),
    has: afterReadingAll(Reflect.has),
    deleteProperty: afterReadingAll(Reflect.deleteProperty),
    ownKeys: afterReadingAll(Reflect.ownKeys),
  });
}

/**
 * Values that were sent along are used directly; otherwise they are fetched on demand. Subkeys
 * become lazy keys themselves when read, so a deep tree costs nothing until a script descends into
 * it.
 */
export const makeLazyKey = (
  { stNameWithCase, number, tblValues, hasSubkeys }: KeyOnPage,
  readTable: TreesOnPage["readTable"],
): KeyNode => ({
  stNameWithCase,
  tblValues: tblValues
    ? Object.setPrototypeOf(tblValues, null)
    : makeLazyTable(
        (name) => readTable(number, "tblValues", name),
        (value: StoredValue) => value,
      ),
  tblSubkeys: hasSubkeys
    ? makeLazyTable(
        (name) => readTable(number, "tblSubkeys", name),
        (key: KeyOnPage) => makeLazyKey(key, readTable),
      )
    : makeDictionary(),
});
