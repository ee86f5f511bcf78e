/** Updates the phone app's client files, shows the progress, and reloads the page. */
import { ShowInfo } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import { alertOncePerDay } from "../../device/daily-alert.ts";
import { type UpdateResult, type UpdateScreen, updateClient } from "../../device/update.ts";
import { saveOpenedNotification } from "./opened-notification.ts";
import { wasUpdateAsked } from "./update-now.ts";

const resultTexts: Record<UpdateResult, string> = {
  newest: "You have the newest version",
  updated: "The app has been updated",
  unreachable: "err.network",
  notTaken: "The phone did not take the new files",
};

function makeScreen(isAwaited: boolean): UpdateScreen {
  const tips = document.createElement("div");
  const show = (look: string): void => {
    tips.className = look;
    tips.textContent = lpk("Upgrading");
    tips.append(Object.assign(document.createElement("span"), { className: "update-dot", textContent: "....." }));
    document.body.append(tips);
  };
  return {
    showProgress: () => show("update-tips beside"),
    ShowUpdateTips() {
      saveOpenedNotification();
      show("update-tips");
    },
    ProcessError: () => tips.remove(),
    showFailure(reason) {
      const text = `${lpk("phone.not_updated")}\n${reason}`;
      if (isAwaited) screens.alert(text);
      else if (!models().GetBrowserMgr().IsIgnoreUncaughtException()) alertOncePerDay(text, text);
    },
    showResult(result) {
      tips.remove();
      ShowInfo(lpk("Update now"), lpk(resultTexts[result]));
    },
  };
}

export function LoadBModListAndReadyUpdate(): void {
  const modules = models().GetAppMgr().GetBModList();
  const isAwaited = wasUpdateAsked();
  const names = modules.map(({ stBModName }) => stBModName);
  void updateClient(names, makeScreen(isAwaited), isAwaited);
}
