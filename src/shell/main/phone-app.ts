/** What the running client does only in the phone app. */

import { forgetInput } from "../../app/kept-input.ts";
import { lpk } from "../../app/lpk.ts";
import { mainPage } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { CancelNotification, NotificationType, RegistNotificationClickCb } from "../../app/notifications.ts";
import { screens } from "../../app/screens.ts";
import { loadSettings } from "../../app/settings.ts";
import { publishAppNative } from "../../device/app-native.ts";
import { NotificationClickHandler } from "../../device/events.ts";
import { keepFilesSwept } from "../../device/files.ts";
import { startLocation } from "../../device/location-timer.ts";
import { cancelAllNotifications, listenToTaps } from "../../device/notifications.ts";
import { startPush } from "../../device/push.ts";
import { updateClient } from "../../device/update.ts";
import { CheckUpdate } from "../../device/version-check.ts";
import { publish } from "../../public/names.ts";
import type { Controllers } from "./controllers.ts";
import "./phone-app.css";
import type { MainApp } from "./main-app.ts";
import { ResetHostNamePanel } from "./reset-host.ts";
import { updateNow } from "./update-now.ts";

/** Modules look for the phone while they start. */
export async function beforeModules(): Promise<void> {
  const settings = await loadSettings();
  const ownPanel = class extends ResetHostNamePanel {
    constructor() {
      super(settings);
    }
  };
  publish({ "QXMS.UI.MOBILE": { ResetHostNamePanel: ownPanel } });
  await publishAppNative();
}

/** Loads what is new beside the running client. */
export function LoadBModListAndReadyUpdate(): void {
  const modules = models()
    .GetAppMgr()
    .GetBModList()
    .map(({ stBModName }) => stBModName);
  const tips = document.createElement("div");
  const screen = {
    ShowUpdateTips() {
      mainPage()?.keepInput();
      tips.className = "update-tips";
      tips.textContent = lpk("Upgrading");
      tips.append(Object.assign(document.createElement("span"), { className: "update-dot", textContent: "....." }));
      document.body.append(tips);
    },
    ProcessError() {
      // the page goes on, with everything in it
      if (tips.isConnected) forgetInput();
      tips.remove();
    },
    failed(reason: string) {
      if (!models().GetBrowserMgr().IsIgnoreUncaughtException()) screens.alert(reason);
    },
  };
  void updateClient(modules, screen);
}

const openPushed =
  (app: MainApp) =>
  (type: string): void => {
    if (type.startsWith("im")) app.ActiveMsgPnl();
    else if (type.startsWith("todo")) app.showUser({ stPrepage: "Main" });
  };

function answerTaps({ workflow }: Controllers): void {
  const on = (mixType: string, fnCb: (data?: string) => unknown) =>
    RegistNotificationClickCb({ mixType, fnCb: ({ data }) => fnCb(data) });
  on(NotificationType.TODO, () => CancelNotification(NotificationType.TODO));
  // false: the tap reaches nobody else
  on(NotificationType.WORKFLOW, (id) => (id && id !== "0" ? workflow.openRequest(id) : false));
  on(NotificationType.UPDATE, () => void updateNow());
}

export async function whenShown(app: MainApp, controllers: Controllers): Promise<void> {
  models()
    .GetLpWaitMessageMgr()
    .RegistLpNormalCb(() => void CheckUpdate());
  answerTaps(controllers);
  keepFilesSwept();
  const send = (device: { nPlatform: number; stToken: string }) => models().GetAppMgr().SendPlatformPushToken(device);
  // a tap that started the app is told to the first who listens, so its notification may go
  await listenToTaps(NotificationClickHandler);
  await Promise.allSettled([startLocation(), startPush({ send, tapped: openPushed(app) }), cancelAllNotifications()]);
}
