import { type LocalNotificationSchema, LocalNotifications } from "@capacitor/local-notifications";
import { GlobalErrorHandler } from "../app/boxes.ts";
import type { TappedNotification } from "../app/notifications.ts";
import type { Phone } from "../app/phone.ts";
import { serialQueue } from "../core/shared-work.ts";
import { currentUser, isCurrentUsers } from "./current-user.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt, hasPlugin, promptly, reasonOf } from "./native.ts";

const isThere = (): boolean => hasPlugin("LocalNotifications");

/** The user is asked once. */
export async function askForNotifications(): Promise<void> {
  if (!isThere() || (await attempt(() => readLocal("enableNotification"))) === "true") return;
  await LocalNotifications.requestPermissions();
  await writeLocal("enableNotification", "true");
}

/** One step after the other: what is read elsewhere as soon as it has come must not come up after it was cancelled. */
const next = serialQueue();

async function schedule(notification: LocalNotificationSchema): Promise<void> {
  // who has switched them off wants none, and no complaint either
  const enabled = await promptly(() => LocalNotifications.areEnabled());
  if (enabled?.value !== false) await LocalNotifications.schedule({ notifications: [notification] });
}

export const notify: Phone["notify"] = ({ id, title, text, data }) => {
  if (!isThere()) return;
  const notification = { id: Number(id), title, body: text, extra: { data, reader: currentUser.key } };
  void next(() => schedule(notification)).catch((error) => GlobalErrorHandler(reasonOf(error)));
};

export async function cancelNotification(id: string): Promise<void> {
  if (isThere())
    await next(() => promptly(() => LocalNotifications.removeDeliveredNotificationsById({ ids: [Number(id)] })));
}

export async function cancelAllNotifications(): Promise<void> {
  if (isThere()) await next(() => promptly(() => LocalNotifications.removeAllDeliveredNotifications()));
}

/** The phone keeps the tap that started the app until the main page listens. */
export async function listenToTaps(tapped: (notification: TappedNotification) => unknown): Promise<void> {
  if (!isThere()) return;
  await LocalNotifications.addListener("localNotificationActionPerformed", ({ notification: { id, extra } }) => {
    if (isCurrentUsers(extra?.reader)) tapped({ id: String(id), data: extra?.data });
  });
}
