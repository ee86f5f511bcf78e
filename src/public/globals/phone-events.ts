/** What happens on the phone, for business modules of others: they add their functions, and take them away all at once. */
import { isTapTaken, OnNotificationClick, type TappedNotification } from "../../app/notifications.ts";
import * as buttons from "../../device/buttons.ts";
import { afterLocation } from "../../device/location-timer.ts";
import { attempt } from "../../device/native.ts";

type Listener = (...given: never[]) => unknown;

const away: Listener[] = [];
const back: Listener[] = [];
const tapped: Listener[] = [];
/** A tap that starts the app comes before the modules of others listen; kept if nobody has taken it. */
let missed: TappedNotification | null = null;

const add =
  (list: Listener[]) =>
  (fn?: Listener | null): void => {
    if (fn) list.push(fn);
  };
const empty = (list: unknown[]) => (): void => {
  list.length = 0;
};

/** Events of the phone stop at nobody's exception. */
const ExecuteEventHandler = (fn?: Listener): void => void attempt(() => fn?.());

export function listenToAbsence(): void {
  document.addEventListener("visibilitychange", () => {
    for (const listener of document.visibilityState === "hidden" ? away : back) ExecuteEventHandler(listener);
  });
}

/** A tap that its own receiver has turned down, with exactly false, reaches nobody else. */
export function NotificationClickHandler(notification: TappedNotification): void {
  const isTaken = isTapTaken(notification.id);
  if (OnNotificationClick(notification) === false) return;
  missed = tapped.length === 0 && !isTaken ? notification : null;
  for (const listener of tapped) void attempt(() => listener(notification as never));
}

function RegistNotificationCb(fn?: Listener | null): void {
  if (!fn) return;
  tapped.push(fn);
  if (missed) void attempt(() => fn(missed as never));
}

/** As they stand in `appNative`. */
export const events = {
  // the page starts when the phone is ready
  bIsReady: true,
  gfnBackButtonCb: buttons.listeners.back,
  gfnKeyBoardShowOrHideCb: buttons.listeners.keyboard,
  gfnOnBackgroundActiveCb: away,
  gfnOnBackgroundDeActiveCb: back,
  gfnNotificationCb: tapped,
  gfnAfterGetLocationCb: afterLocation,
  RegistDeviceReadyCb: (fn?: Listener) => fn?.(),
  ResetDeviceReadyHandler() {},
  ExecuteEventHandler,
  RegistBackButtonCb: add(buttons.listeners.back),
  ResetBackButtonEventHandler: empty(buttons.listeners.back),
  RegistKeyBoardShowOrHideCb: add(buttons.listeners.keyboard as Listener[]),
  ResetKeyBoardShowOrHideEventHandler: empty(buttons.listeners.keyboard),
  RegistOnBackgroundActiveCb: add(away),
  ResetOnBackgroundActiveEventHandler: empty(away),
  RegistOnBackgroundDeActiveCb: add(back),
  ResetOnBackgroundDeActiveEventHandler: empty(back),
  RegistNotificationCb,
  ResetNotificationHandler: empty(tapped),
  RegistAfterGetLocationCb: add(afterLocation as Listener[]),
  ResetAfterGetLocationHandler: empty(afterLocation),
  ResetAllEventHandler() {
    for (const list of [buttons.listeners.back, buttons.listeners.keyboard, away, back, tapped, afterLocation]) {
      list.length = 0;
    }
  },
  SetPreventBackButton: buttons.SetPreventBackButton,
  IsPreventBackButton: buttons.IsPreventBackButton,
};
