/**
 * Remembers tables that failed to load. If a row of such a table is read, the table is loaded again, and views update.
 */
import { models } from "../app/models.ts";
import { retryUntilDone } from "../app/retry.ts";
import { pause } from "../core/pause.ts";
import { shareInFlight } from "../core/shared-work.ts";
import type { Failure, Result } from "./service.ts";

interface TableLoader {
  ensureLoaded(): Promise<Result<unknown>>;
}

const loadFailures = new Map<TableLoader, Failure>();

/**
 * Refreshes lists that may lack names from a missing table. Waits 100 ms, because several tables may load at the same
 * time.
 */
export const refreshAllLists = shareInFlight(async () => {
  await pause(100);
  models().getServerEventMgr().notifyLostEventsListeners();
});

export function updateLoadFailures(tables: TableLoader, result: Result<unknown>): void {
  if (!result.bOk) loadFailures.set(tables, result);
  else if (loadFailures.delete(tables)) void refreshAllLists();
}

export const hasFailedToLoad = (tables: TableLoader): boolean => loadFailures.has(tables);

const findRetryableTables = (): TableLoader[] =>
  [...loadFailures].flatMap(([tables, { isFinal }]) => (isFinal ? [] : tables));

const retryMissingTables = shareInFlight(() =>
  retryUntilDone(async () => {
    await Promise.all(findRetryableTables().map((tables) => tables.ensureLoaded()));
    return { bOk: findRetryableTables().length === 0 };
  }),
);

/** Starts loading all missing tables. Called when a row of a missing table is read. */
export function loadMissingTables(): void {
  if (findRetryableTables().length > 0) void retryMissingTables();
}
