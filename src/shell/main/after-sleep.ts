import { reloadPage } from "../../app/leave-page.ts";
import { retryUntilDone } from "../../app/retry.ts";
import { waitUntilIdle } from "../../app/typing.ts";
import { pause } from "../../core/pause.ts";
import { exchange } from "../../net/exchange.ts";

const longSleepTime = 90 * 60_000;

/** Calls `reconnect` after a long time in the background, because the long poll may have ended without an error. */
export function reconnectAfterSleep(reconnect: () => void): void {
  let hiddenSince = 0;
  window.addEventListener("pageshow", ({ persisted }) => persisted && reconnect());
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") hiddenSince = Date.now();
    else if (hiddenSince > 0 && Date.now() - hiddenSince >= longSleepTime) reconnect();
  });
}

const zoneNow = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;
const checkInterval = 1000;

/**
 * Reloads the page after a time zone change, because the shown times aren't formatted again. Waits until the server is
 * reachable, the user isn't typing and the current view can be restored.
 */
export async function reloadOnTimeZoneChange(canRestoreView: () => boolean): Promise<void> {
  const zone = zoneNow();
  const isDue = () => zoneNow() !== zone && canRestoreView();
  do {
    while (!isDue()) await pause(checkInterval);
    if (!(await retryUntilDone(() => exchange({ url: "/KVB/CLI/VerifySession", bShowLoadMask: false })))) return;
    await waitUntilIdle(30_000);
    // the user may have opened another view in the meantime
  } while (!isDue());
  reloadPage();
}
