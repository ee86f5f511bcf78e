/** What the tapped notification that started the app has opened is open again after an update has restarted the page. */
import { watch } from "vue";
import type { TappedNotification } from "../../app/notifications.ts";
import { readInTab, readJson, writeInTab } from "../../app/page-store.ts";
import { currentUser, isCurrentUsers } from "../../device/current-user.ts";
import { NotificationClickHandler } from "../../public/globals/phone-events.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { type CardPanel, viewport } from "../../ui/viewport.ts";

const storeKey = "openedByTap";
let opened: { tap: TappedNotification; view: CardPanel } | null = null;

export function openNotification(tap: TappedNotification): void {
  // what it is about may come later than what else opens after a start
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

/** Who has left it for another view finds the main list, as at any start. */
export function saveOpenedNotification(): void {
  if (!opened || opened.view !== viewport.active) return;
  writeInTab(storeKey, JSON.stringify({ tap: opened.tap, owner: currentUser.key }));
}

export function restoreOpenedNotification(): void {
  const kept = readJson<{ tap: TappedNotification; owner: string }>(readInTab(storeKey));
  writeInTab(storeKey, null);
  if (kept && isCurrentUsers(kept.owner)) openNotification(kept.tap);
}
