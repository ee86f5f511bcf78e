/** Code of the main page that only the phone app needs. */

import { models } from "../../app/models.ts";
import { CancelNotification, NotificationType, RegistNotificationClickCb } from "../../app/notifications.ts";
import { loadAppSettings } from "../../app/settings.ts";
import { setCurrentUser } from "../../device/current-user.ts";
import { removeOldTemporaryFilesRegularly } from "../../device/downloads.ts";
import { startLocationTracking } from "../../device/location-timer.ts";
import { cancelAllNotifications, listenToTaps } from "../../device/notifications.ts";
import { startPush } from "../../device/push.ts";
import { CheckUpdate } from "../../device/version-check.ts";
import { exposeGlobals } from "../../public/expose-globals.ts";
import { exposePhoneGlobals } from "../../public/globals/app-native.ts";
import { getPageNav } from "../../ui/page-nav.ts";
import type { Controllers } from "./controllers.ts";
import "./phone-app.css";
import type { MainApp } from "./main-app.ts";
import { openNotification, restoreOpenedNotification } from "./opened-notification.ts";
import { ResetHostNamePanel } from "./reset-host.ts";
import { updateClientNow } from "./update-now.ts";
import "vant/es/button/index.css";

export { startClientUpdate } from "./client-update.ts";

// tells rescue.js that the page works, because no further script is needed to update the app
document.documentElement.dataset.runs = "true";

/** Called before the modules load, because their entry scripts use these globals. */
export async function prepareForModules(): Promise<void> {
  // The user id is set before the first `await`, so it is already in place when the caller gets
  // this function's promise.
  setCurrentUser(models().getLoggedInUserMgr().GetLoginUserId());
  // removes old notifications; new ones appear when the server has been reached
  void cancelAllNotifications();
  const settings = await loadAppSettings();
  // Outside code can call `new ResetHostNamePanel()` without arguments, because this subclass
  // passes on the settings that were loaded above.
  const ResetHostNamePanelWithSettings = class extends ResetHostNamePanel {
    constructor() {
      super(settings);
    }
  };
  exposeGlobals({ "QXMS.UI.MOBILE": { ResetHostNamePanel: ResetHostNamePanelWithSettings } });
  await exposePhoneGlobals();
}

const makePushTapHandler =
  (app: MainApp) =>
  (type: string): void => {
    if (type.startsWith("im")) app.openMessages();
    else if (type.startsWith("todo")) app.showUserCard();
  };

function registerNotificationTapHandlers({ workflow }: Controllers): void {
  // Hands the callback only the `data` of a tap and passes its return value back, which the
  // workflow handler needs for its `false`.
  const registerTapHandler = (mixType: string, fnCb: (data?: string) => unknown) =>
    RegistNotificationClickCb({ mixType, fnCb: ({ data }) => fnCb(data) });
  registerTapHandler(NotificationType.TODO, () => CancelNotification(NotificationType.TODO));
  // returning false ends the handling of this tap
  registerTapHandler(NotificationType.WORKFLOW, (id) => (id && id !== "0" ? workflow.openRequest(id) : false));
  // `void` makes this handler return undefined instead of the promise of the update.
  registerTapHandler(NotificationType.UPDATE, () => void updateClientNow());
}

/**
 * Tap handlers are registered and an opened notification is restored before the listening for taps
 * starts. `Promise.allSettled` waits for all three tasks, so one that rejects neither stops the
 * others nor rejects this function.
 */
export async function startBackgroundWork(app: MainApp, controllers: Controllers): Promise<void> {
  exposeGlobals({ appNative: { iPageNav: getPageNav() } });
  models()
    .getServerEventMgr()
    .addResponseListener(() => void CheckUpdate());
  registerNotificationTapHandlers(controllers);
  removeOldTemporaryFilesRegularly();
  // `models()` is called when a token is sent, not when push starts, so the token goes to the
  // manager that is current at that moment.
  const sendPushToken = (device: { nPlatform: number; stToken: string }) =>
    models().getLoggedInUserMgr().SendPlatformPushToken(device);
  restoreOpenedNotification();
  await Promise.allSettled([
    listenToTaps(openNotification),
    startLocationTracking(),
    startPush({ sendDevice: sendPushToken, onTap: makePushTapHandler(app) }),
  ]);
}
