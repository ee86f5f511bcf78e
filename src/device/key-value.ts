/** Key-value table in the phone's database. Without a database plugin, web storage is used. */
import { CapacitorSQLite } from "@capacitor-community/sqlite";
import { once } from "../core/shared-work.ts";
import { attempt, attemptWithTimeout, hasPlugin, withTimeout } from "./native.ts";

const databaseName = "qxapp.db";
const createTableStatement = "CREATE TABLE IF NOT EXISTS KV(Key TEXT PRIMARY KEY, Value TEXT)";

const hasDatabase = (): boolean => hasPlugin("CapacitorSQLite");

const openDatabase = once(async () => {
  // ignore a failure: an earlier page may have left the connection open
  const connectionOptions = { database: databaseName, encrypted: false, mode: "no-encryption", version: 1 };
  await attemptWithTimeout(() => CapacitorSQLite.createConnection(connectionOptions));
  await CapacitorSQLite.open({ database: databaseName });
  await CapacitorSQLite.execute({ database: databaseName, statements: createTableStatement, transaction: false });
});

/** If this times out, the database is still being opened, and later calls may succeed. */
const runWithOpenDatabase = <T>(action: () => Promise<T>): Promise<T> => withTimeout(openDatabase().then(action));

/** Returns null for a missing key. Rejects if the database can't be read. */
export async function readLocal(key: string): Promise<string | null> {
  if (!hasDatabase()) return localStorage.getItem(key);
  const statement = "SELECT Value FROM KV WHERE Key=?";
  const { values = [] } = await runWithOpenDatabase(() =>
    CapacitorSQLite.query({ database: databaseName, statement, values: [key] }),
  );
  // on iPhones the first row has the column names
  return values.find((row) => typeof row.Value === "string")?.Value ?? null;
}

/** Runs `statement` in the database, or `changeStorage` if there is none. Errors are ignored. */
const changeStoredValues = (statement: string, values: string[], changeStorage: () => void): Promise<void> =>
  attempt(async () => {
    if (hasDatabase())
      await runWithOpenDatabase(() =>
        CapacitorSQLite.run({ database: databaseName, statement, values, transaction: false }),
      );
    else changeStorage();
  });

export const writeLocal = (key: string, value: string): Promise<void> =>
  changeStoredValues("INSERT OR REPLACE INTO KV(Key,Value) VALUES(?,?)", [key, value], () =>
    localStorage.setItem(key, value),
  );

export const removeLocalValue = (key: string): Promise<void> =>
  changeStoredValues("DELETE FROM KV WHERE Key=?", [key], () => localStorage.removeItem(key));
