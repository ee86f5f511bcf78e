/** Tells the user when the server has a newer client. */
import { environment } from "../app/address.ts";
import { GlobalErrorHandler } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { NotificationType, raiseNotification } from "../app/notifications.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { fetchVersion, versionIn } from "../net/server-version.ts";

const twoHours = 7_200_000;
let last: number | undefined;

/** Called often; asks the server every two hours. */
export const CheckUpdate = shareInFlight(async (now: number = Date.now()): Promise<void> => {
  last ??= now;
  if (now - last < twoHours) return;
  try {
    const version = versionIn(await fetchVersion());
    if (version === 0) return;
    last = now;
    // if the page didn't get the version when it started, take the first one as its own
    if (environment.version === 0 || !Number.isInteger(environment.version)) environment.version = version;
    else if (version !== environment.version) {
      raiseNotification(NotificationType.UPDATE, "", () => lpk("New version detected, click to update Quixal"));
    }
  } catch (error) {
    GlobalErrorHandler(`error check update: ${error}`);
  }
});
