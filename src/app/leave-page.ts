import { environment } from "./address.ts";
import { fetchText, retryOnTimeout } from "./network.ts";

const serverCheckIntervalMs = 10_000;
const serverCheckTimeoutMs = 30_000;

/**
 * Leaves the page by calling `navigate`, which opens `address`. Calls it again if the navigation has failed:
 * - "Back" and "forward" cancel a navigation.
 * - A dead connection keeps the old page on the screen for minutes. So the new page is requested regularly, and
 *   `navigate` is called after a response. An earlier call could abort a navigation that is only slow.
 */
export function leavePage(navigate: () => void, address = globalThis.location?.href): void {
  const browserWindow: Window | undefined = globalThis.window;
  let hasLeft = false;
  const navigateIfReachable = async () => {
    const { status } = await retryOnTimeout((attempt) =>
      fetchText(address, { cache: "no-store", ...attempt }, serverCheckTimeoutMs),
    );
    if (status === 200 && !hasLeft) navigate();
  };
  // not needed in the phone app: its pages are on the phone, and a second call would only open the page again
  const retryTimer =
    browserWindow && !environment.isNative ? setInterval(navigateIfReachable, serverCheckIntervalMs) : undefined;
  const stopRetrying = () => {
    hasLeft = true;
    clearInterval(retryTimer);
    browserWindow?.removeEventListener("popstate", navigate);
  };
  browserWindow?.addEventListener("popstate", navigate);
  browserWindow?.addEventListener("pagehide", stopRetrying, { once: true });
  navigate();
}

export const reloadPage = (): void => leavePage(() => location.reload());
