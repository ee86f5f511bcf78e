/** Updates the phone app's client files, shows the progress, and reloads the page. */
import { ShowInfo } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { alertOncePerDay } from "../../device/daily-alert.ts";
import { type UpdateResult, type UpdateScreen, updateClient } from "../../device/update.ts";
import { saveOpenedNotification } from "./opened-notification.ts";
import { checkAndClearUpdateRequest } from "./update-now.ts";

/**
 * The Record type makes the compiler demand a text for each result, so a new UpdateResult can't be
 * forgotten here.
 */
const textKeyByResult: Record<UpdateResult, string> = {
  newest: "You have the newest version",
  updated: "The app has been updated",
  unreachable: "err.network",
  notTaken: "The phone did not take the new files",
};

/**
 * One element serves both stages, the progress beside the page and the notice before the reload.
 * Only its class differs.
 */
function makeUpdateScreen(isRequestedByUser: boolean): UpdateScreen {
  const progressElement = document.createElement("div");
  const showProgressElement = (className: string): void => {
    progressElement.className = className;
    // Setting the text also removes the dots of an earlier call, so they don't add up.
    progressElement.textContent = lpk("Upgrading");
    progressElement.append(
      Object.assign(document.createElement("span"), { className: "update-dot", textContent: "....." }),
    );
    // Appending an element that is already in the page moves it, so a second call makes no
    // duplicate.
    document.body.append(progressElement);
  };
  return {
    showProgress: () => showProgressElement("update-tips beside"),
    prepareForReload() {
      saveOpenedNotification();
      showProgressElement("update-tips");
    },
    hideProgress: () => progressElement.remove(),
    showFailure(reason) {
      const text = `${lpk("phone.not_updated")}\n${reason}`;
      // Whoever asked for the update hears of each failure. Otherwise the user's setting can
      // silence it, and the text itself serves as the key of the daily alert.
      if (isRequestedByUser) pageUi.alert(text);
      else if (!models().getUserSettingsMgr().IsIgnoreUncaughtException()) alertOncePerDay(text, text);
    },
    showResult(result) {
      progressElement.remove();
      ShowInfo(lpk("Update now"), lpk(textKeyByResult[result]));
    },
  };
}

export function startClientUpdate(): void {
  const modules = models().getLoggedInUserMgr().getInstalledModules();
  // Asked once and kept, because the call also clears the request, and both the screen and
  // updateClient need the answer.
  const isRequestedByUser = checkAndClearUpdateRequest();
  const moduleNames = modules.map(({ stBModName }) => stBModName);
  void updateClient(moduleNames, makeUpdateScreen(isRequestedByUser), isRequestedByUser);
}
