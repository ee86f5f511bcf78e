/** Whether the user's session has ended while the page is still shown. */
import { makeSessionFlag } from "./web-storage.ts";

let sessionEnd: "lost" | "loggedOut" | null = null;

/** If set, the login page tells the user that the session has ended. The next main page resets it. */
export const sessionLostFlag = makeSessionFlag("sessionEnded");

export const hasSessionEnded = (): boolean => sessionEnd !== null;
export const hasLoggedOut = (): boolean => sessionEnd === "loggedOut";

export function recordSessionEnd(reason: "lost" | "loggedOut"): void {
  if (hasLoggedOut()) return;
  sessionEnd = reason;
  sessionLostFlag.set(reason === "lost");
}
