/** A tapped notification may start the app. If an update then reloads the page, the notification's view opens again. */
import { watch } from "vue";
import type { TappedNotification } from "../../app/notifications.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "../../app/web-storage.ts";
import { currentUser, isOwnedByCurrentUser } from "../../device/current-user.ts";
import { NotificationClickHandler } from "../../public/globals/phone-events.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { type ViewPanel, viewport } from "../../ui/viewport.ts";

const storeKey = "openedByTap";
let opened: { tap: TappedNotification; view: ViewPanel } | null = null;

export function openNotification(tap: TappedNotification): void {
  // stop restoring views, because the code below takes the next view that shows for the notification's view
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

/** Called before the reload. Does nothing if the user has opened another view since. */
export function saveOpenedNotification(): void {
  if (!opened || opened.view !== viewport.active) return;
  writeSessionStorage(storeKey, JSON.stringify({ tap: opened.tap, owner: currentUser.key }));
}

export function restoreOpenedNotification(): void {
  const saved = readJson<{ tap: TappedNotification; owner: string }>(readSessionStorage(storeKey));
  writeSessionStorage(storeKey, null);
  if (saved && isOwnedByCurrentUser(saved.owner)) openNotification(saved.tap);
}
