/** Events of the phone for third-party modules, which can add listeners, or remove all of a kind. */
import { hasTapHandler, OnNotificationClick, type TappedNotification } from "../../app/notifications.ts";
import * as buttons from "../../device/buttons.ts";
import { locationListeners } from "../../device/location-timer.ts";
import { attempt } from "../../device/native.ts";
import { doNothing } from "./do-nothing.ts";

type Listener = (...args: never[]) => unknown;
type TapListener = (notification: TappedNotification) => unknown;

const appHiddenListeners: Listener[] = [];
const appShownListeners: Listener[] = [];
const notificationTapListeners: TapListener[] = [];
/** A tapped notification without a listener. Third-party modules add their listeners later, and these are called with it. */
let unhandledTap: TappedNotification | null = null;

const makeListenerAdder =
  (list: Listener[]) =>
  (fn?: Listener | null): void => {
    if (fn) list.push(fn);
  };
const makeListenerRemover = (list: unknown[]) => (): void => {
  list.length = 0;
};

/** An exception of one listener doesn't stop the others. */
const ExecuteEventHandler = (fn?: Listener): void => void attempt(() => fn?.());

export function listenToVisibility(): void {
  document.addEventListener("visibilitychange", () => {
    for (const listener of document.visibilityState === "hidden" ? appHiddenListeners : appShownListeners)
      ExecuteEventHandler(listener);
  });
}

/** Handles a tap. If the handler for the notification's type returns false, the other listeners aren't called. */
export function NotificationClickHandler(notification: TappedNotification): void {
  const hasHandler = hasTapHandler(notification.id);
  if (OnNotificationClick(notification) === false) return;
  unhandledTap = notificationTapListeners.length === 0 && !hasHandler ? notification : null;
  for (const listener of notificationTapListeners) void attempt(() => listener(notification));
}

function RegistNotificationCb(fn?: TapListener | null): void {
  if (!fn) return;
  notificationTapListeners.push(fn);
  const tap = unhandledTap;
  if (tap) void attempt(() => fn(tap));
}

/** Members of the global `appNative`, with which third-party modules add and remove their listeners. */
export const phoneEventGlobals = {
  // always true: the page starts only when the phone is ready
  bIsReady: true,
  gfnBackButtonCb: buttons.deviceListeners.back,
  gfnKeyBoardShowOrHideCb: buttons.deviceListeners.keyboard,
  gfnOnBackgroundActiveCb: appHiddenListeners,
  gfnOnBackgroundDeActiveCb: appShownListeners,
  gfnNotificationCb: notificationTapListeners,
  gfnAfterGetLocationCb: locationListeners,
  RegistDeviceReadyCb: (fn?: Listener) => fn?.(),
  ResetDeviceReadyHandler: doNothing, // callbacks run at once and aren't kept
  ExecuteEventHandler,
  RegistBackButtonCb: makeListenerAdder(buttons.deviceListeners.back),
  ResetBackButtonEventHandler: makeListenerRemover(buttons.deviceListeners.back),
  RegistKeyBoardShowOrHideCb: makeListenerAdder(buttons.deviceListeners.keyboard as Listener[]),
  ResetKeyBoardShowOrHideEventHandler: makeListenerRemover(buttons.deviceListeners.keyboard),
  RegistOnBackgroundActiveCb: makeListenerAdder(appHiddenListeners),
  ResetOnBackgroundActiveEventHandler: makeListenerRemover(appHiddenListeners),
  RegistOnBackgroundDeActiveCb: makeListenerAdder(appShownListeners),
  ResetOnBackgroundDeActiveEventHandler: makeListenerRemover(appShownListeners),
  RegistNotificationCb,
  ResetNotificationHandler: makeListenerRemover(notificationTapListeners),
  RegistAfterGetLocationCb: makeListenerAdder(locationListeners as Listener[]),
  ResetAfterGetLocationHandler: makeListenerRemover(locationListeners),
  ResetAllEventHandler() {
    for (const listeners of [
      buttons.deviceListeners.back,
      buttons.deviceListeners.keyboard,
      appHiddenListeners,
      appShownListeners,
      notificationTapListeners,
      locationListeners,
    ]) {
      listeners.length = 0;
    }
  },
  SetPreventBackButton: buttons.setBackButtonBlocked,
  IsPreventBackButton: buttons.isBackButtonBlocked,
};
