import { LocalNotifications } from "@capacitor/local-notifications";
import { OnNotificationClick } from "../app/notifications.ts";
import type { Phone } from "../app/phone.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt, hasPlugin } from "./native.ts";

const isThere = (): boolean => hasPlugin("LocalNotifications");

/** The user is asked once. */
export async function askForNotifications(): Promise<void> {
  if (!isThere() || (await readLocal("enableNotification")) === "true") return;
  await LocalNotifications.requestPermissions();
  await writeLocal("enableNotification", "true");
}

export const notify: Phone["notify"] = ({ id, title, text, data }) => {
  if (!isThere()) return;
  const notification = { id: Number(id), title, body: text, extra: { data } };
  void attempt(() => LocalNotifications.schedule({ notifications: [notification] }));
};

export async function cancelNotification(id: string): Promise<void> {
  if (isThere()) await LocalNotifications.removeDeliveredNotificationsById({ ids: [Number(id)] });
}

export async function cancelAllNotifications(): Promise<void> {
  if (isThere()) await LocalNotifications.removeAllDeliveredNotifications();
}

/** The phone keeps the tap that started the app until the main page listens. */
export async function listenToTaps(tapped = OnNotificationClick): Promise<void> {
  if (!isThere()) return;
  await LocalNotifications.addListener("localNotificationActionPerformed", ({ notification: { id, extra } }) => {
    tapped({ id: String(id), data: extra?.data });
  });
}
