/** The small table of values that the app keeps on the phone. An app without a database has them in web storage. */
import { CapacitorSQLite } from "@capacitor-community/sqlite";
import { attempt, hasPlugin, inTime } from "./native.ts";

const database = "qxapp.db";
const table = "CREATE TABLE IF NOT EXISTS KV(Key TEXT PRIMARY KEY, Value TEXT)";

const isThere = (): boolean => hasPlugin("CapacitorSQLite");

async function openDatabase(): Promise<void> {
  // the page before this one may have left it open
  await attempt(() =>
    CapacitorSQLite.createConnection({ database, encrypted: false, mode: "no-encryption", version: 1 }),
  );
  await CapacitorSQLite.open({ database });
  await CapacitorSQLite.execute({ database, statements: table, transaction: false });
}

let opened: Promise<void> | undefined;

/** One that opens late serves whoever asks later. */
function once<T>(step: () => Promise<T>): Promise<T> {
  opened ??= openDatabase();
  return inTime(opened.then(step));
}

const change = (statement: string, values: string[]) =>
  once(() => CapacitorSQLite.run({ database, statement, values, transaction: false }));

/** null for a missing key. */
export async function readLocal(key: string): Promise<string | null> {
  if (!isThere()) return localStorage.getItem(key);
  const statement = "SELECT Value FROM KV WHERE Key=?";
  const { values = [] } = await once(() => CapacitorSQLite.query({ database, statement, values: [key] }));
  // on Apple's phones the first row names the columns
  return values.find((row) => typeof row.Value === "string")?.Value ?? null;
}

export async function writeLocal(key: string, value: string): Promise<void> {
  if (isThere()) await change("INSERT OR REPLACE INTO KV(Key,Value) VALUES(?,?)", [key, value]);
  else localStorage.setItem(key, value);
}

export async function removeLocal(key: string): Promise<void> {
  if (isThere()) await change("DELETE FROM KV WHERE Key=?", [key]);
  else localStorage.removeItem(key);
}
