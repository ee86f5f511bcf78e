// only single styles, because Vant's complete style sheet has an icon font of 30 KB
import "vant/es/style/base.css";
import "vant/es/button/index.css";
import "vant/es/cell/index.css";
import "vant/es/checkbox/index.css";
import "vant/es/field/index.css";
import "vant/es/loading/index.css";
import "../../ui/style/tokens.css";
import "../../ui/style/base.css";
import "../../ui/style/icon.css";
import "../../ui/style/login-icons.css";
import { installErrorHandler } from "../../app/boxes.ts";
import { pageUi } from "../../app/page-ui.ts";
import { loadMessageBoxes, showOrMergeBrowserBox } from "../../ui/fallback-box.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { makeVueApp } from "../../ui/make-app.ts";
import { reloadPageWhenRestored } from "../boot/bfcache.ts";
import { startPhoneServices } from "../boot/phone.ts";
import { loadServerVersion } from "../boot/version.ts";
import LoginPage from "./Login.vue";
import { LoginApp } from "./login-app.ts";

globalThis.markPageAsStarted?.();
installErrorHandler();
reloadPageWhenRestored();
pageUi.loadMask = new CLoadMask();
pageUi.showBox = async (box) => ((await loadMessageBoxes())?.showMessageBox ?? showOrMergeBrowserBox)(box);

// `screens.goToLogin` adds the hash. Move it from the address to the history entry, so that bookmarks don't contain it
if (location.hash) history.replaceState(location.hash, "", location.pathname + location.search);

const app = new LoginApp();
makeVueApp(LoginPage, { app }).mount("#app");
// on this page, "back" leaves the app
void startPhoneServices({ isAtHome: () => true, goBack() {} })
  .then(() => {
    // tells rescue.js that the page works
    document.documentElement.dataset.runs = "true";
  })
  .then(loadServerVersion)
  .then((probe) => app.launch(probe));
