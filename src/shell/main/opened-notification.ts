/** Opens the notification that has started the app again, if an update reloads the page while its view shows. */
import { watch } from "vue";
import type { TappedNotification } from "../../app/notifications.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "../../app/web-storage.ts";
import { currentUser, isCurrentUsers } from "../../device/current-user.ts";
import { NotificationClickHandler } from "../../public/globals/phone-events.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { type CardPanel, viewport } from "../../ui/viewport.ts";

const storeKey = "openedByTap";
let opened: { tap: TappedNotification; view: CardPanel } | null = null;

export function openNotification(tap: TappedNotification): void {
  // the notification's record may load later than the views that are restored at the start
  cancelNavigation();
  if (viewport.active?.name === "Main") {
    const stop = watch(
      () => viewport.active,
      (view) => {
        stop();
        opened = view && { tap, view };
      },
    );
  }
  NotificationClickHandler(tap);
}

/** Does nothing if the user has opened another view since. */
export function saveOpenedNotification(): void {
  if (!opened || opened.view !== viewport.active) return;
  writeSessionStorage(storeKey, JSON.stringify({ tap: opened.tap, owner: currentUser.key }));
}

export function restoreOpenedNotification(): void {
  const saved = readJson<{ tap: TappedNotification; owner: string }>(readSessionStorage(storeKey));
  writeSessionStorage(storeKey, null);
  if (saved && isCurrentUsers(saved.owner)) openNotification(saved.tap);
}
