import { environment } from "./address.ts";
import { fetchText } from "./network.ts";

const checkInterval = 10_000;
const checkTimeout = 30_000;

/**
 * Leaves the page by calling `navigate`, which opens `address`. Calls it again if the navigation has failed:
 * - "Back" and "forward" cancel a navigation.
 * - A dead connection keeps the old page on the screen for minutes. So the new page is requested regularly, and
 *   `navigate` is called after a response. An earlier call could abort a navigation that is only slow.
 */
export function leavePage(navigate: () => void, address = globalThis.location?.href): void {
  const page: Window | undefined = globalThis.window;
  let hasLeft = false;
  const check = async () => {
    const { status } = await fetchText(address, { cache: "no-store" }, checkTimeout);
    if (status === 200 && !hasLeft) navigate();
  };
  // not needed in the phone app: its pages are on the phone, and a second call would only open the page again
  const timer = page && !environment.isNative ? setInterval(check, checkInterval) : undefined;
  const stop = () => {
    hasLeft = true;
    clearInterval(timer);
    page?.removeEventListener("popstate", navigate);
  };
  page?.addEventListener("popstate", navigate);
  page?.addEventListener("pagehide", stop, { once: true });
  navigate();
}

export const reloadPage = (): void => leavePage(() => location.reload());
