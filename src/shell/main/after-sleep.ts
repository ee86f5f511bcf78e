import { leavePage } from "../../app/leave-page.ts";
import { retryUntilDone } from "../../app/retry.ts";
import { pageAtRest } from "../../app/typing.ts";
import { pause } from "../../core/pause.ts";
import { exchange } from "../../net/exchange.ts";

const long = 5_400_000;

/** A page that a phone has put to sleep for long, or out of the browser's memory, may hold a dead connection that never fails. */
export function reconnectAfterSleep(renew: () => void): void {
  let left = 0;
  window.addEventListener("pageshow", ({ persisted }) => persisted && renew());
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") left = Date.now();
    else if (left > 0 && Date.now() - left >= long) renew();
  });
}

const zoneNow = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;
const betweenLooks = 1000;

/**
 * Texts keep the time of the zone in which they were made. After a flight the page begins anew, when it has a connection
 * and nobody is typing; `comesBack` says whether its reader will be where they are now.
 */
export async function reloadOnTimeZoneChange(comesBack: () => boolean): Promise<void> {
  const zone = zoneNow();
  const isDue = () => zoneNow() !== zone && comesBack();
  do {
    while (!isDue()) await pause(betweenLooks);
    if (!(await retryUntilDone(() => exchange({ url: "/KVB/CLI/VerifySession", bShowLoadMask: false })))) return;
    await pageAtRest(30_000);
    // while something arrives, or is typed, its reader may go elsewhere
  } while (!isDue());
  leavePage(() => location.reload());
}
