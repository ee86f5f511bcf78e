/** Events of the phone for third-party modules, which can add listeners, or remove all of a kind. */
import { hasTapHandler, OnNotificationClick, type TappedNotification } from "../../app/notifications.ts";
import * as buttons from "../../device/buttons.ts";
import { locationListeners } from "../../device/location-timer.ts";
import { attempt } from "../../device/native.ts";

type Listener = (...args: never[]) => unknown;
type TapListener = (notification: TappedNotification) => unknown;

const hideListeners: Listener[] = [];
const showListeners: Listener[] = [];
const tapListeners: TapListener[] = [];
/** A tapped notification without a listener. Third-party modules add their listeners later, and these are called with it. */
let unhandledTap: TappedNotification | null = null;

const makeAddListener =
  (list: Listener[]) =>
  (fn?: Listener | null): void => {
    if (fn) list.push(fn);
  };
const makeRemoveAll = (list: unknown[]) => (): void => {
  list.length = 0;
};

/** An exception of one listener doesn't stop the others. */
const ExecuteEventHandler = (fn?: Listener): void => void attempt(() => fn?.());

export function listenToVisibility(): void {
  document.addEventListener("visibilitychange", () => {
    for (const listener of document.visibilityState === "hidden" ? hideListeners : showListeners)
      ExecuteEventHandler(listener);
  });
}

/** Handles a tap. If the handler for the notification's type returns false, the other listeners aren't called. */
export function NotificationClickHandler(notification: TappedNotification): void {
  const hasHandler = hasTapHandler(notification.id);
  if (OnNotificationClick(notification) === false) return;
  unhandledTap = tapListeners.length === 0 && !hasHandler ? notification : null;
  for (const listener of tapListeners) void attempt(() => listener(notification));
}

function RegistNotificationCb(fn?: TapListener | null): void {
  if (!fn) return;
  tapListeners.push(fn);
  const tap = unhandledTap;
  if (tap) void attempt(() => fn(tap));
}

/** Members of the global `appNative`, with which third-party modules add and remove their listeners. */
export const eventFunctions = {
  // always true: the page starts only when the phone is ready
  bIsReady: true,
  gfnBackButtonCb: buttons.deviceListeners.back,
  gfnKeyBoardShowOrHideCb: buttons.deviceListeners.keyboard,
  gfnOnBackgroundActiveCb: hideListeners,
  gfnOnBackgroundDeActiveCb: showListeners,
  gfnNotificationCb: tapListeners,
  gfnAfterGetLocationCb: locationListeners,
  RegistDeviceReadyCb: (fn?: Listener) => fn?.(),
  ResetDeviceReadyHandler() {}, // callbacks run at once and aren't kept
  ExecuteEventHandler,
  RegistBackButtonCb: makeAddListener(buttons.deviceListeners.back),
  ResetBackButtonEventHandler: makeRemoveAll(buttons.deviceListeners.back),
  RegistKeyBoardShowOrHideCb: makeAddListener(buttons.deviceListeners.keyboard as Listener[]),
  ResetKeyBoardShowOrHideEventHandler: makeRemoveAll(buttons.deviceListeners.keyboard),
  RegistOnBackgroundActiveCb: makeAddListener(hideListeners),
  ResetOnBackgroundActiveEventHandler: makeRemoveAll(hideListeners),
  RegistOnBackgroundDeActiveCb: makeAddListener(showListeners),
  ResetOnBackgroundDeActiveEventHandler: makeRemoveAll(showListeners),
  RegistNotificationCb,
  ResetNotificationHandler: makeRemoveAll(tapListeners),
  RegistAfterGetLocationCb: makeAddListener(locationListeners as Listener[]),
  ResetAfterGetLocationHandler: makeRemoveAll(locationListeners),
  ResetAllEventHandler() {
    for (const list of [
      buttons.deviceListeners.back,
      buttons.deviceListeners.keyboard,
      hideListeners,
      showListeners,
      tapListeners,
      locationListeners,
    ]) {
      list.length = 0;
    }
  },
  SetPreventBackButton: buttons.setBackButtonBlocked,
  IsPreventBackButton: buttons.isBackButtonBlocked,
};
