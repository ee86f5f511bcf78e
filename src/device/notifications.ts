import { type LocalNotificationSchema, LocalNotifications } from "@capacitor/local-notifications";
import { GlobalErrorHandler } from "../app/boxes.ts";
import type { TappedNotification } from "../app/notifications.ts";
import type { Phone } from "../app/phone.ts";
import { makeSerialQueue } from "../core/shared-work.ts";
import { currentUser, isOwnedByCurrentUser } from "./current-user.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt, attemptWithTimeout, errorTextOf, hasPlugin } from "./native.ts";

const isAvailable = (): boolean => hasPlugin("LocalNotifications");

/** Asks for the permission only once, after the installation. */
export async function requestNotificationPermission(): Promise<void> {
  if (!isAvailable() || (await attempt(() => readLocal("enableNotification"))) === "true") return;
  await LocalNotifications.requestPermissions();
  await writeLocal("enableNotification", "true");
}

/** Calls run one after the other. Otherwise a notification could appear after it was cancelled. */
const notificationQueue = makeSerialQueue();

async function scheduleNotification(notification: LocalNotificationSchema): Promise<void> {
  // without the permission `schedule` would fail
  const permission = await attemptWithTimeout(() => LocalNotifications.areEnabled());
  if (permission?.value !== false) await LocalNotifications.schedule({ notifications: [notification] });
}

export const showNotification: Phone["showNotification"] = ({ id, title, text, data }) => {
  if (!isAvailable()) return;
  const notification = { id: Number(id), title, body: text, extra: { data, reader: currentUser.key } };
  void notificationQueue(() => scheduleNotification(notification)).catch((error) =>
    GlobalErrorHandler(errorTextOf(error)),
  );
};

export async function cancelNotification(id: string): Promise<void> {
  if (isAvailable())
    await notificationQueue(() =>
      attemptWithTimeout(() => LocalNotifications.removeDeliveredNotificationsById({ ids: [Number(id)] })),
    );
}

export async function cancelAllNotifications(): Promise<void> {
  if (isAvailable())
    await notificationQueue(() => attemptWithTimeout(() => LocalNotifications.removeAllDeliveredNotifications()));
}

/** Calls `onTap` for each tapped notification. If a tap has started the app, only the first listener gets it. */
export async function listenToTaps(onTap: (notification: TappedNotification) => unknown): Promise<void> {
  if (!isAvailable()) return;
  await LocalNotifications.addListener("localNotificationActionPerformed", ({ notification: { id, extra } }) => {
    if (isOwnedByCurrentUser(extra?.reader)) onTap({ id: String(id), data: extra?.data });
  });
}
