/** Local notifications: one of a kind, with a count of how many it stands for. */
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

/** How many of a kind were raised since the last one was cancelled. */
export const tblScheduleCount: Record<string, number | undefined> = {};

/** The newest of each kind counts, until it is cancelled. */
const raised = new Map<string, LatestOnly>();

type Text = string | Promise<string>;

/** Shows the notification of a kind; the text is made from the count, and may take its time. */
export function raiseNotification(id: string, title: string, text: (count: number) => Text, data?: string): void {
  const device = phone();
  if (!device) return;
  const count = (tblScheduleCount[id] ?? 0) + 1;
  tblScheduleCount[id] = count;
  const kind = raised.get(id) ?? new LatestOnly();
  raised.set(id, kind);
  const isNewest = kind.start();
  void Promise.resolve(text(count)).then((shown) => {
    // without a text there is nothing to show, but it counts
    if (shown !== "" && isNewest()) device.notify({ id, title, text: shown, data });
  });
}

/** 0 when it was cancelled; undefined when this run of the app has raised none. */
export const notificationCount = (id: string): number | undefined => tblScheduleCount[id];

/** The count is gone at once, so that a notification raised right afterwards can be cancelled again. */
export function CancelNotification(id: string): void {
  raised.get(id)?.cancel();
  if (!tblScheduleCount[id]) return;
  tblScheduleCount[id] = 0;
  void phone()?.cancelNotification(id);
}

export interface TappedNotification {
  id: string;
  data?: string;
}
type Tap = (notification: TappedNotification) => unknown;
const taps = new Map<string, Tap>();
/** The tap that started the app comes before anybody can take it. */
const early = new Map<string, TappedNotification>();

export function RegistNotificationClickCb({ mixType, fnCb }: { mixType: string; fnCb: Tap }): void {
  taps.set(mixType, fnCb);
  const waiting = early.get(mixType);
  if (!waiting) return;
  early.delete(mixType);
  fnCb(waiting);
}

export const isTapTaken = (id: string): boolean => taps.has(id);

export function OnNotificationClick(notification: TappedNotification): unknown {
  const tap = taps.get(notification.id);
  if (!tap) early.set(notification.id, notification);
  return tap?.(notification);
}
