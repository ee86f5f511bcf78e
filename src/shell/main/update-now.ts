import { fileUrl, place } from "../../app/address.ts";
import { mainPage } from "../../app/main-page.ts";
import { screens } from "../../app/screens.ts";

/** The main page looks for new files when it starts. */
export async function updateNow(): Promise<void> {
  await globalThis.caches
    ?.keys()
    .then((keys) => Promise.all(keys.map((key) => caches.delete(key))))
    .catch(() => {});
  mainPage()?.keepInput();
  screens.goTo(`${fileUrl("/mobile/main.html")}?bIsNative=${place.isNative}&cp=${Math.random()}`);
}
