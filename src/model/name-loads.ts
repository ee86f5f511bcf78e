/**
 * Names that the tables lack are loaded when a text needs them. Views update when the names arrive. A notification can't
 * change later, so it waits for them.
 */
import { pause } from "../core/pause.ts";

const maxWaitMs = 5000;
/** Requests for the names that are missing in the text that is being made. */
let nameLoadsOfText: Promise<unknown>[] | null = null;

/** Call this whenever a text needs a missing name, with the request for it. */
export function trackNameLoad<T>(load: Promise<T>): Promise<T> {
  nameLoadsOfText?.push(load);
  return load;
}

export async function makeTextWithAllNames(makeText: () => string): Promise<string> {
  const nameLoads: Promise<unknown>[] = [];
  nameLoadsOfText = nameLoads;
  const text = makeText();
  nameLoadsOfText = null;
  if (nameLoads.length === 0) return text;
  await Promise.race([Promise.all(nameLoads), pause(maxWaitMs)]);
  return makeText();
}
