/** Tells the user when the server has a newer client. */
import { environment } from "../app/address.ts";
import { GlobalErrorHandler } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { NotificationType, raiseNotification } from "../app/notifications.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { fetchVersionReply, readVersion } from "../net/server-version.ts";

const twoHoursMs = 7_200_000;
let lastVersionCheckTime: number | undefined;

/** Call this often. It asks the server at most every two hours. */
export const CheckUpdate = shareInFlight(async (now: number = Date.now()): Promise<void> => {
  lastVersionCheckTime ??= now;
  if (now - lastVersionCheckTime < twoHoursMs) return;
  try {
    const version = readVersion(await fetchVersionReply());
    if (version === 0) return;
    lastVersionCheckTime = now;
    // if the page couldn't load its version when it started, assume that it has the server's current one
    if (environment.version === 0 || !Number.isInteger(environment.version)) environment.version = version;
    else if (version !== environment.version) {
      raiseNotification(NotificationType.UPDATE, "", () => lpk("New version detected, click to update Quixal"));
    }
  } catch (error) {
    GlobalErrorHandler(`error check update: ${error}`);
  }
});
