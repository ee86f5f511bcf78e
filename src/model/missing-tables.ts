/** Which of the server's tables are missing. Whoever reads one has them asked for again; what shows follows. */
import { models } from "../app/models.ts";
import { retryUntilDone } from "../app/retry.ts";
import { pause } from "../core/pause.ts";
import { shareInFlight } from "../core/shared-work.ts";
import type { Answer, Failure } from "./service.ts";

interface Tables {
  needed(): Promise<Answer<unknown>>;
}

const missing = new Map<Tables, Failure>();

/** Lists that were read meanwhile lack some names. Many may come at once. */
export const renewLists = shareInFlight(async () => {
  await pause(100);
  models().GetLpWaitMessageMgr().renewLists();
});

export function noteTables(tables: Tables, answer: Answer<unknown>): void {
  if (!answer.bOk) missing.set(tables, answer);
  else if (missing.delete(tables)) void renewLists();
}

export const areMissing = (tables: Tables): boolean => missing.has(tables);

const wanted = (): Tables[] => [...missing].flatMap(([tables, { isFinal }]) => (isFinal ? [] : tables));

const askOn = shareInFlight(() =>
  retryUntilDone(async () => {
    await Promise.all(wanted().map((tables) => tables.needed()));
    return { bOk: wanted().length === 0 };
  }),
);

/** Somebody wants a row of a table that has never come. */
export function missTable(): void {
  if (wanted().length > 0) void askOn();
}
