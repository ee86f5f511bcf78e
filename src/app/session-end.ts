/** A page ends with the session of its user. */
import { sessionFlag } from "./web-storage.ts";

let end: "lost" | "loggedOut" | null = null;

/** Tells the login page why its user is there. The next main page takes it away. */
export const sessionLost = sessionFlag("sessionEnded");

/** The page is on its way to the login: nothing more is asked for its user. */
export const hasSessionEnded = (): boolean => end !== null;
export const hasLoggedOut = (): boolean => end === "loggedOut";

export function recordSessionEnd(how: "lost" | "loggedOut"): void {
  if (hasLoggedOut()) return;
  end = how;
  sessionLost.set(how === "lost");
}
