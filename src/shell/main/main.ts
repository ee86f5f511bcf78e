// only the styles of the main list; other views load ui/style/parts.css
import "vant/es/style/base.css";
import "vant/es/cell/index.css";
import "vant/es/cell-group/index.css";
// must follow the cell's styles, because it overrides some of them
import "vant/es/field/index.css";
import "../../ui/style/tokens.css";
import "../../ui/style/base.css";
import "../../ui/style/icon.css";
import "../../ui/style/icons.css";
import { watch } from "vue";
import { environment } from "../../app/address.ts";
import { installErrorHandler } from "../../app/boxes.ts";
import { countEarlierHistoryEntries, pageUi } from "../../app/page-ui.ts";
import { recordSessionEnd } from "../../app/session-end.ts";
import { readSessionId } from "../../net/session.ts";
import * as client from "../../public/client.ts";
import * as records from "../../public/records.ts";
import { loadMessageBoxes, showOrMergeBrowserBox } from "../../ui/fallback-box.ts";
import { layers } from "../../ui/layers.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { makeVueApp } from "../../ui/make-app.ts";
import { resizeTextareasOnRotate } from "../../ui/resize-textareas.ts";
import { ignoreTapsOnNewControls } from "../../ui/tap-guard.ts";
import Viewport from "../../ui/Viewport.vue";
import { viewport } from "../../ui/viewport.ts";
import { reloadPageWhenRestored } from "../boot/bfcache.ts";
import { launch } from "./launch.ts";

globalThis.markPageAsStarted?.();
installErrorHandler();
ignoreTapsOnNewControls();
resizeTextareasOnRotate();
reloadPageWhenRestored();
pageUi.loadMask = new CLoadMask();
pageUi.showBox = async (box) => {
  const isSameView = layers.peekView();
  const messageBoxModule = await loadMessageBoxes();
  if (box.isQuestion && !isSameView()) box.dismissed?.();
  else if (!messageBoxModule) showOrMergeBrowserBox(box);
  else messageBoxModule.showMessageBox(box);
};
// Used if the session has ended before the first view opens. Goes to the login page from this page's first history entry:
// otherwise "back" would lead through all entries of this page, and each would open the login page again.
pageUi.handleSessionEnd = () => {
  // a browser without the cookie had no session, for example after logging out
  if (environment.isNative || readSessionId() !== "") recordSessionEnd("lost");
  const stepsBack = countEarlierHistoryEntries();
  if (stepsBack === 0) return pageUi.goToLogin();
  window.addEventListener("popstate", pageUi.goToLogin, { once: true });
  history.go(-stepsBack);
};
Object.assign(globalThis, { mobileRecords: records, mobileClient: client });

// the splash screen stays until the first view is ready
watch(
  () => viewport.active,
  () => makeVueApp(Viewport).mount("#app"),
  { once: true, flush: "sync" },
);
void launch();
