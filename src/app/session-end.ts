/** Whether the user's session has ended while the page is still shown. */
import { makeSessionFlag } from "./web-storage.ts";

let sessionEndReason: "lost" | "loggedOut" | null = null;

/** If set, the login page tells the user that the session has ended. The next main page resets it. */
export const sessionLostFlag = makeSessionFlag("sessionEnded");

export const hasSessionEnded = (): boolean => sessionEndReason !== null;
export const hasLoggedOut = (): boolean => sessionEndReason === "loggedOut";

export function recordSessionEnd(reason: "lost" | "loggedOut"): void {
  if (hasLoggedOut()) return;
  sessionEndReason = reason;
  sessionLostFlag.setFlag(reason === "lost");
}
