/** Which of the server's tables are missing. Whoever reads one has them asked for again; what shows follows. */
import { models } from "../app/models.ts";
import { persist } from "../net/persist.ts";
import type { Answer } from "./service.ts";

interface Tables {
  needed(): Promise<Answer<unknown>>;
}

const missing = new Set<Tables>();
let isAsking = false;

export function noteTables(tables: Tables, areHere: boolean): void {
  if (!areHere) missing.add(tables);
  // lists that were read meanwhile lack their names
  else if (missing.delete(tables)) models().GetLpWaitMessageMgr().renewLists();
}

export const areMissing = (tables: Tables): boolean => missing.has(tables);

/** Somebody wants a row of a table that has never come. */
export async function missTable(): Promise<void> {
  if (isAsking || missing.size === 0) return;
  isAsking = true;
  await persist(async () => {
    await Promise.all([...missing].map((tables) => tables.needed()));
    return missing.size === 0;
  });
  isAsking = false;
}
