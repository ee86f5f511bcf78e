import { clientFileUrl, environment } from "../../app/address.ts";
import { pageUi } from "../../app/page-ui.ts";
import { makeSessionFlag } from "../../app/web-storage.ts";
import { leavePageWhenSent } from "./leave-when-sent.ts";

const updateRequestFlag = makeSessionFlag("updateAsked");

/** Reloads the main page, which checks for new files at its start. With the flag, it also shows the result to the user. */
export async function updateClientNow(): Promise<void> {
  await globalThis.caches
    ?.keys()
    .then((keys) => Promise.all(keys.map((key) => caches.delete(key))))
    .catch(() => {});
  updateRequestFlag.setFlag();
  await leavePageWhenSent(() =>
    pageUi.goTo(`${clientFileUrl("/mobile/main.html")}?bIsNative=${environment.isNative}&cp=${Math.random()}`),
  );
}

/** Returns true only for the first call after `updateClientNow`. */
export function checkAndClearUpdateRequest(): boolean {
  const wasRequested = updateRequestFlag.isSet;
  updateRequestFlag.setFlag(false);
  return wasRequested;
}
