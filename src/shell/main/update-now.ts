import { fileUrl, place } from "../../app/address.ts";
import { tabFlag } from "../../app/page-store.ts";
import { screens } from "../../app/screens.ts";
import { leavePageWhenSent } from "./leave-when-sent.ts";

const asked = tabFlag("updateAsked");

/** The main page looks for new files when it starts, and tells who has asked for them what came of it. */
export async function updateNow(): Promise<void> {
  await globalThis.caches
    ?.keys()
    .then((keys) => Promise.all(keys.map((key) => caches.delete(key))))
    .catch(() => {});
  asked.set();
  await leavePageWhenSent(() =>
    screens.goTo(`${fileUrl("/mobile/main.html")}?bIsNative=${place.isNative}&cp=${Math.random()}`),
  );
}

/** Once: the page may start again for other reasons. */
export function wasUpdateAsked(): boolean {
  const isAwaited = asked.isSet;
  asked.set(false);
  return isAwaited;
}
