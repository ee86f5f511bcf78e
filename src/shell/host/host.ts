/*
 * Starts the page where the user of the phone app enters the company's host; a browser is sent to
 * the login page instead. Settings and texts load side by side, then the form appears and passes
 * each submitted host to `HostPage`, which probes it and opens the next page. The saved host is
 * tried last, so the form can already be used while the phone's functions are set up.
 */
import "vant/es/style/base.css";
import "vant/es/button/index.css";
import "vant/es/cell/index.css";
import "vant/es/field/index.css";
import "vant/es/loading/index.css";
import "../../ui/style/tokens.css";
import "../../ui/style/base.css";
import "../../ui/style/icon.css";
import "../../ui/style/login-icons.css";
import { environment } from "../../app/address.ts";
import { lpk, setLanguagePack } from "../../app/lpk.ts";
import { pageUi } from "../../app/page-ui.ts";
import { loadAppSettings } from "../../app/settings.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import { clientLanguageOf } from "../../core/languages.ts";
import { isPhoneApp, setUpPhoneFunctions } from "../../device/start.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { makeVueApp } from "../../ui/make-app.ts";
import HostFormView from "./HostForm.vue";
import { HostForm } from "./host-form.ts";
import { HostPage } from "./host-page.ts";

/** Loads the page's texts. If this fails, the page shows their keys, which are readable English. */
async function loadTexts(locale: string): Promise<void> {
  const texts: Record<string, string> = await (await fetch(`local_lpk/${locale}/main.json`)).json();
  // An empty text falls back to its key.
  const packEntries = Object.entries(texts).map(([key, text]) => [key, { Title: [text || key] }]);
  setLanguagePack(new CLangPack(Object.fromEntries(packEntries)));
}

async function startHostPage(): Promise<void> {
  // Cuts off the query, the hash and the file name: `/app/index.html?a=b` becomes `/app`.
  // `connectToHost` appends `/mobile/` to it, so no slash may remain at the end.
  environment.clientRootUrl = location.href.split(/[?#]/)[0]!.replace(/\/[^/]*$/, "");
  // a browser needs no host: it has loaded this page from the server
  if (!isPhoneApp()) {
    location.replace("mobile/login.html");
    return;
  }
  const locale = clientLanguageOf(navigator.language);
  document.documentElement.lang = locale === "chs" ? "zh-CN" : "en";
  pageUi.loadMask = Object.assign(new CLoadMask(), { nShowDelay: 0 });
  const [settings] = await Promise.all([loadAppSettings(), loadTexts(locale).catch(() => {})]);
  const page = new HostPage(settings);
  document.title = lpk("Setup login host");
  const form = new HostForm(settings, (host) => void page.submit(host));
  makeVueApp(HostFormView, { panel: { form } }).mount("#app");
  form.focusNameField();
  // tells rescue.js that the page works, before the repair of other files, which may take long
  document.documentElement.dataset.runs = "true";
  await setUpPhoneFunctions({ isAtHome: () => true, goBack() {} });
  await page.connectToSavedHost((host) => {
    // The user may have typed since the form was mounted, and that input must not be overwritten.
    // After a submitted host this callback isn't reached.
    if (form.state.name === "") form.showHost(host);
  });
}

void startHostPage();
