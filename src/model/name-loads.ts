/**
 * Names that the tables lack are loaded when a text needs them. Views update when the names arrive. A notification can't
 * change later, so it waits for them.
 */
const nameLoadsInFlight = new Set<Promise<unknown>>();

/** Call this with each request for a missing name. */
export function trackNameLoad<T>(load: Promise<T>): Promise<T> {
  const trackedLoad = load.finally(() => nameLoadsInFlight.delete(trackedLoad));
  nameLoadsInFlight.add(trackedLoad);
  return trackedLoad;
}

export async function makeTextWithAllNames(makeText: () => string): Promise<string> {
  const text = makeText(); // starts loading the missing names
  if (nameLoadsInFlight.size === 0) return text;
  await Promise.all(nameLoadsInFlight);
  return makeText();
}
