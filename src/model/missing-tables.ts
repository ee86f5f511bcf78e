/**
 * Remembers tables that failed to load. If a row of such a table is read, the table is loaded again, and views update.
 */
import { models } from "../app/models.ts";
import { retryUntilDone } from "../app/retry.ts";
import { pause } from "../core/pause.ts";
import { shareInFlight } from "../core/shared-work.ts";
import type { Failure, Result } from "./service.ts";

interface Tables {
  ensureLoaded(): Promise<Result<unknown>>;
}

const missing = new Map<Tables, Failure>();

/**
 * Refreshes lists that may lack names from a missing table. Waits 100 ms, because several tables may load at the same
 * time.
 */
export const refreshLists = shareInFlight(async () => {
  await pause(100);
  models().GetLpWaitMessageMgr().refreshLists();
});

export function recordTableLoad(tables: Tables, result: Result<unknown>): void {
  if (!result.bOk) missing.set(tables, result);
  else if (missing.delete(tables)) void refreshLists();
}

export const isTableMissing = (tables: Tables): boolean => missing.has(tables);

const retryableTables = (): Tables[] => [...missing].flatMap(([tables, { isFinal }]) => (isFinal ? [] : tables));

const retryMissingTables = shareInFlight(() =>
  retryUntilDone(async () => {
    await Promise.all(retryableTables().map((tables) => tables.ensureLoaded()));
    return { bOk: retryableTables().length === 0 };
  }),
);

/** Starts loading all missing tables. Called when a row of a missing table is read. */
export function loadMissingTables(): void {
  if (retryableTables().length > 0) void retryMissingTables();
}
