/** The small table of values that the app keeps on the phone. An app without a database has them in web storage. */
import { CapacitorSQLite } from "@capacitor-community/sqlite";
import { once } from "../core/shared-work.ts";
import { attempt, hasPlugin, inTime, promptly } from "./native.ts";

const database = "qxapp.db";
const table = "CREATE TABLE IF NOT EXISTS KV(Key TEXT PRIMARY KEY, Value TEXT)";

const isThere = (): boolean => hasPlugin("CapacitorSQLite");

const opened = once(async () => {
  // the page before this one may have left it open
  const connection = { database, encrypted: false, mode: "no-encryption", version: 1 };
  await promptly(() => CapacitorSQLite.createConnection(connection));
  await CapacitorSQLite.open({ database });
  await CapacitorSQLite.execute({ database, statements: table, transaction: false });
});

/** One that opens late serves whoever asks later. */
const onceOpen = <T>(step: () => Promise<T>): Promise<T> => inTime(opened().then(step));

/** null for a missing key. It rejects when nobody can tell. */
export async function readLocal(key: string): Promise<string | null> {
  if (!isThere()) return localStorage.getItem(key);
  const statement = "SELECT Value FROM KV WHERE Key=?";
  const { values = [] } = await onceOpen(() => CapacitorSQLite.query({ database, statement, values: [key] }));
  // on Apple's phones the first row names the columns
  return values.find((row) => typeof row.Value === "string")?.Value ?? null;
}

/** What can't be kept stops nobody. */
const change = (statement: string, values: string[], inStorage: () => void): Promise<void> =>
  attempt(async () => {
    if (isThere()) await onceOpen(() => CapacitorSQLite.run({ database, statement, values, transaction: false }));
    else inStorage();
  });

export const writeLocal = (key: string, value: string): Promise<void> =>
  change("INSERT OR REPLACE INTO KV(Key,Value) VALUES(?,?)", [key, value], () => localStorage.setItem(key, value));

export const removeLocal = (key: string): Promise<void> =>
  change("DELETE FROM KV WHERE Key=?", [key], () => localStorage.removeItem(key));
