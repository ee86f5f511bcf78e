/** The small table of values that the app keeps on the phone. Without a database they are kept in web storage. */
import { CapacitorSQLite } from "@capacitor-community/sqlite";
import { attempt, hasPlugin, inTime } from "./native.ts";

const database = "qxapp.db";
const table = "CREATE TABLE IF NOT EXISTS KV(Key TEXT PRIMARY KEY, Value TEXT)";

export interface KeyValueStore {
  /** null for a missing key. */
  read(key: string): Promise<string | null>;
  write(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}

const webStore: KeyValueStore = {
  read: async (key) => localStorage.getItem(key),
  write: async (key, value) => localStorage.setItem(key, value),
  remove: async (key) => localStorage.removeItem(key),
};

const sqlStore: KeyValueStore = {
  async read(key) {
    const statement = "SELECT Value FROM KV WHERE Key=?";
    const { values = [] } = await inTime(CapacitorSQLite.query({ database, statement, values: [key] }));
    // on Apple's phones the first row names the columns
    return values.find((row) => typeof row.Value === "string")?.Value ?? null;
  },
  write: (key, value) => change("INSERT OR REPLACE INTO KV(Key,Value) VALUES(?,?)", [key, value]),
  remove: (key) => change("DELETE FROM KV WHERE Key=?", [key]),
};

async function change(statement: string, values: string[]): Promise<void> {
  await inTime(CapacitorSQLite.run({ database, statement, values, transaction: false }));
}

async function openDatabase(): Promise<void> {
  // the page before this one may have left it open
  await attempt(() =>
    CapacitorSQLite.createConnection({ database, encrypted: false, mode: "no-encryption", version: 1 }),
  );
  await CapacitorSQLite.open({ database });
  await CapacitorSQLite.execute({ database, statements: table, transaction: false });
}

async function open(): Promise<KeyValueStore> {
  if (!hasPlugin("CapacitorSQLite")) return webStore;
  try {
    await inTime(openDatabase());
    // some open and can't be read
    await sqlStore.read("");
    return sqlStore;
  } catch {
    return webStore;
  }
}

let opened: Promise<KeyValueStore> | undefined;

/** Whoever asks before the database is open waits for it. */
export const keyValues = (): Promise<KeyValueStore> => {
  opened ??= open();
  return opened;
};

export const readLocal = async (key: string): Promise<string> => (await (await keyValues()).read(key)) ?? "";
export const writeLocal = async (key: string, value: string): Promise<void> => (await keyValues()).write(key, value);
