import { reloadPage } from "../../app/leave-page.ts";
import { retryUntilDone } from "../../app/retry.ts";
import { waitUntilTypingAndRequestsEnd } from "../../app/typing.ts";
import { pause } from "../../core/pause.ts";
import { callServer } from "../../net/exchange.ts";

const longSleepMs = 90 * 60_000;

/** Calls `reconnect` after a long time in the background, because the long poll may have ended without an error. */
export function reconnectAfterSleep(reconnect: () => void): void {
  let hiddenSinceMs = 0;
  window.addEventListener("pageshow", ({ persisted }) => persisted && reconnect());
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") hiddenSinceMs = Date.now();
    else if (hiddenSinceMs > 0 && Date.now() - hiddenSinceMs >= longSleepMs) reconnect();
  });
}

const getTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;
const zoneCheckIntervalMs = 1000;

/**
 * Reloads the page after a time zone change, because the shown times aren't formatted again. Waits until the server is
 * reachable, the user isn't typing and the current view can be restored.
 */
export async function reloadOnTimeZoneChange(canRestoreView: () => boolean): Promise<void> {
  const initialZone = getTimeZone();
  const isReloadDue = () => getTimeZone() !== initialZone && canRestoreView();
  do {
    while (!isReloadDue()) await pause(zoneCheckIntervalMs);
    if (!(await retryUntilDone(() => callServer({ url: "/KVB/CLI/VerifySession", bShowLoadMask: false })))) return;
    await waitUntilTypingAndRequestsEnd(30_000);
    // the user may have opened another view in the meantime
  } while (!isReloadDue());
  reloadPage();
}
