import { environment } from "./address.ts";
import { fetchText } from "./network.ts";

const checkInterval = 10_000;
const checkTimeout = 30_000;

/**
 * Leaves the page by `navigate`, which opens `address`. A navigation can get lost: a step in the browser's history cancels
 * it, and a dead connection keeps the old page on the screen for minutes. `navigate` is then called again, in the second
 * case only after the new page could be fetched, because another call would also abort a slow response.
 */
export function leavePage(navigate: () => void, address = globalThis.location?.href): void {
  const page: Window | undefined = globalThis.window;
  let hasLeft = false;
  const check = async () => {
    const { status } = await fetchText(address, { cache: "no-store" }, checkTimeout);
    if (status === 200 && !hasLeft) navigate();
  };
  // the phone app would open pages several times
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
