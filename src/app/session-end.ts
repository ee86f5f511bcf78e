/** Whether the user's session has ended while the page is still shown. */
import { makeSessionFlag } from "./web-storage.ts";

let sessionEndReason: "lost" | "loggedOut" | null = null;

/** If set, the login page tells the user that the session has ended. The next main page resets it. */
export const sessionLostFlag = makeSessionFlag("sessionEnded");

/**
 * Set if the main page returns to the login page within a minute and before the user has tapped anything. The login page
 * then shows its form even if the server accepts the session there: otherwise both pages could open each other endlessly.
 */
export const quickReturnFlag = makeSessionFlag("returnedToLogin");
const quickReturnLimitMs = 60_000;
let wasTapped = false; // `navigator.userActivation` also counts taps on the login page
globalThis.document?.addEventListener("click", () => (wasTapped = true), { capture: true, once: true });
export function recordReturnToLogin(): void {
  if (!wasTapped && performance.now() < quickReturnLimitMs) quickReturnFlag.setFlag();
}

export const hasSessionEnded = (): boolean => sessionEndReason !== null;
export const hasLoggedOut = (): boolean => sessionEndReason === "loggedOut";

export function recordSessionEnd(reason: "lost" | "loggedOut"): void {
  if (hasLoggedOut()) return;
  sessionEndReason = reason;
  sessionLostFlag.setFlag(reason === "lost");
}
