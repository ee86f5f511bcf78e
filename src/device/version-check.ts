/** Tells the user when the server has a newer client. */
import { place, serverUrl } from "../app/address.ts";
import { GlobalErrorHandler } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { NotificationType, raiseNotification } from "../app/notifications.ts";
import { CConfig } from "../core/config.ts";
import { shared } from "../core/shared-work.ts";
import { send } from "../net/transport.ts";

const twoHours = 7_200_000;
let last: number | undefined;

/** The host's version; 0 when it gave none. */
async function askVersion(): Promise<number> {
  const url = `${serverUrl("/KVB/CLI/GetAppVersion")}?cp=${Math.random()}`;
  const reply = await send({ method: "GET", url, headers: { Accept: "text/ini" } });
  if (reply.status !== 200) return 0;
  const tree = new CConfig();
  tree.OpenIni(reply.text);
  return tree.ReadDWord("", "Version");
}

/** Called often; asks the server every two hours. */
export const CheckUpdate = shared(async (now: number = Date.now()): Promise<void> => {
  last ??= now;
  if (now - last < twoHours) return;
  try {
    const version = await askVersion();
    if (version === 0) return;
    last = now;
    // a page that started while the host was silent or busy takes the first version that comes for its own
    if (place.version === 0 || !Number.isInteger(place.version)) place.version = version;
    else if (version !== place.version) {
      raiseNotification(NotificationType.UPDATE, "", () => lpk("New version detected, click to update Quixal"));
    }
  } catch (error) {
    GlobalErrorHandler(`error check update: ${error}`);
  }
});
