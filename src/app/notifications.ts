/** Local notifications of the phone. There is one for each type, and it counts the type's events. */
import { LatestOnly } from "../core/latest-only.ts";
import { phone } from "./phone.ts";

export const NotificationType = {
  MSG: "1",
  TODO: "2",
  UPDATE: "3",
  WORKFLOW: "4",
  RELOGIN: "5",
  /** Published notices. */
  INFOPUB: "5",
} as const;

export const eventCountByType: Record<string, number | undefined> = {}; // the number in each notification of the phone

/** Used to ignore a text that loads after its notification was replaced or cancelled. */
const latestNotificationByType = new Map<string, LatestOnly>();

type NotificationText = string | Promise<string>;

/**
 * Shows the notification of type `id`. `text` gets the number of events. If it returns "", the event is only counted.
 */
export function raiseNotification(
  id: string,
  title: string,
  text: (count: number) => NotificationText,
  data?: string,
): void {
  const device = phone();
  if (!device) return;
  const eventCount = (eventCountByType[id] ?? 0) + 1;
  eventCountByType[id] = eventCount;
  const latestNotification = latestNotificationByType.get(id) ?? new LatestOnly();
  latestNotificationByType.set(id, latestNotification);
  const isLatest = latestNotification.start();
  void Promise.resolve(text(eventCount)).then((notificationText) => {
    if (notificationText !== "" && isLatest()) device.showNotification({ id, title, text: notificationText, data });
  });
}

/** Number of events of a type. undefined if there was none since the app's start. */
export const notificationCountOf = (id: string): number | undefined => eventCountByType[id];

export function CancelNotification(id: string): void {
  latestNotificationByType.get(id)?.cancel();
  if (!eventCountByType[id]) return;
  eventCountByType[id] = 0;
  void phone()?.cancelNotification(id);
}

export interface TappedNotification {
  id: string;
  data?: string;
}
type TapHandler = (notification: TappedNotification) => unknown;
const tapHandlers = new Map<string, TapHandler>();
/** Taps that came before their handler was registered, such as the tap that has started the app. */
const pendingTaps = new Map<string, TappedNotification>();

export function RegistNotificationClickCb({ mixType, fnCb }: { mixType: string; fnCb: TapHandler }): void {
  tapHandlers.set(mixType, fnCb);
  const pendingTap = pendingTaps.get(mixType);
  if (!pendingTap) return;
  pendingTaps.delete(mixType);
  fnCb(pendingTap);
}

export const hasTapHandler = (id: string): boolean => tapHandlers.has(id);

export function OnNotificationClick(notification: TappedNotification): unknown {
  const handleTap = tapHandlers.get(notification.id);
  if (!handleTap) pendingTaps.set(notification.id, notification);
  return handleTap?.(notification);
}
