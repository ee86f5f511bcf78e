/**
 * Firefox and Safari break off whatever is on its way as soon as a page is to end, while it still shows. That is no failure:
 * nobody hears of it, unless the page stays after all.
 */
import { pause } from "../core/pause.ts";

/** No new page takes longer to come, or it won't come at all. */
const longest = 20_000;

let stays: Promise<void> | undefined;
globalThis.window?.addEventListener("beforeunload", () => {
  stays = pause(longest);
});

export async function unlessUnloading<T>(failure: T): Promise<T> {
  await stays;
  return failure;
}
