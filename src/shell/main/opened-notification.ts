/** A tapped notification may start the app. If an update then reloads the page, the notification's view opens again. */
import { watch } from "vue";
import type { TappedNotification } from "../../app/notifications.ts";
import { readJson, readSessionStorage, writeSessionStorage } from "../../app/web-storage.ts";
import { currentUser, isOwnedByCurrentUser } from "../../device/current-user.ts";
import { NotificationClickHandler } from "../../public/globals/phone-events.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { type ViewPanel, viewport } from "../../ui/viewport.ts";

const storageKey = "openedByTap";
let openedNotification: { tap: TappedNotification; view: ViewPanel } | null = null;

export function openNotification(tap: TappedNotification): void {
  // stop restoring views, because the code below takes the next view that shows for the notification's view
  cancelNavigation();
  if (viewport.active?.name === "Main") {
    const stopWatching = watch(
      () => viewport.active,
      (view) => {
        stopWatching();
        openedNotification = view && { tap, view };
      },
    );
  }
  NotificationClickHandler(tap);
}

/** Called before the reload. Does nothing if the user has opened another view since. */
export function saveOpenedNotification(): void {
  if (!openedNotification || openedNotification.view !== viewport.active) return;
  writeSessionStorage(storageKey, JSON.stringify({ tap: openedNotification.tap, owner: currentUser.key }));
}

export function restoreOpenedNotification(): void {
  const savedNotification = readJson<{ tap: TappedNotification; owner: string }>(readSessionStorage(storageKey));
  writeSessionStorage(storageKey, null);
  if (savedNotification && isOwnedByCurrentUser(savedNotification.owner)) openNotification(savedNotification.tap);
}
