/** The views for the settings and for the about page. */
import { reactive, ref } from "vue";
import { serverUrl } from "../../app/address.ts";
import { ShowError, showFailure } from "../../app/boxes.ts";
import { GetUseTheme } from "../../app/context.ts";
import { GetLocale } from "../../app/locale.ts";
import { lpk } from "../../app/lpk.ts";
import { mainPage } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import type { CBrowserMgr } from "../../model/browser-mgr.ts";
import { send } from "../../net/transport.ts";
import { markComponentRaw, type ViewPanel, viewport } from "../../ui/viewport.ts";
import About from "./About.vue";
import { type Language, readLanguages } from "./languages.ts";
import { leavePageWhenSent } from "./leave-when-sent.ts";
import Settings from "./Settings.vue";
import { updateClientNow } from "./update-now.ts";

export const themes = [
  { key: "mob.Vibrant Orange", value: "cust-orange" },
  { key: "mob.Lucky Red", value: "cust-red" },
  { key: "mob.Tech Blue", value: "cust-blue" },
  { key: "mob.Simple Gray", value: "cust-gray" },
];

export class SettingPanel implements ViewPanel {
  readonly name = "MainSetting"; // names this view in the page's address
  readonly component = markComponentRaw(Settings);
  /**
   * An empty list also means that the languages haven't been loaded yet.
   */
  readonly state = reactive({ languages: [] as Language[] });
  /**
   * The locale and the theme are read once and needn't be reactive: a saved change reloads the
   * page, which creates this panel anew.
   */
  readonly locale = GetLocale();
  readonly theme = GetUseTheme();
  /**
   * One about panel serves every opening from here, so text that it has loaded is kept.
   */
  readonly aboutPanel = new AboutPanel();

  /** Called each time the view opens, so that it retries after a failure. */
  async loadLanguages(): Promise<void> {
    if (this.state.languages.length > 0) return;
    try {
      this.state.languages = await readLanguages();
    } catch (error) {
      // The error is shown here and not thrown again. The list stays empty, so the next opening
      // passes the check above and asks again.
      ShowError(lpk("Error"), String(error));
    }
  }

  GoBack(): void {
    mainPage()?.showMainList();
  }

  chooseLanguage(locale: string): Promise<void> {
    // The group must be the one that the changed setting belongs to, because `saveSetting` passes
    // only this group on for saving.
    return this.saveSetting("STD", (settings) => settings.SetLocale(locale));
  }

  chooseTheme(theme: string): Promise<void> {
    return this.saveSetting("CUST", (settings) => settings.getClientSettings().WriteString("Mobile", "theme", theme));
  }

  /** Saves a setting and reloads the page. Reads the settings first, to keep changes from another device. */
  private async saveSetting(group: "STD" | "CUST", changeSettings: (browserMgr: CBrowserMgr) => void): Promise<void> {
    const userSettingsMgr = models().getUserSettingsMgr();
    let requestResult = await userSettingsMgr.loadUserSettings();
    // Both steps share `requestResult`. If loading fails, nothing is changed or saved, and the
    // check below reports the failure of loading. If loading succeeds, the same check judges the
    // result of saving.
    if (requestResult.bOk) {
      changeSettings(userSettingsMgr);
      requestResult = await userSettingsMgr.saveUserSettings(group);
    }
    // Only a successful save reloads the page. After a failure the user stays in this view and can
    // choose again.
    if (requestResult.bOk) await leavePageWhenSent(() => location.reload());
    else showFailure("Unable to accomplish the specified operation", requestResult);
  }

  openDesktopVersion(): void {
    void leavePageWhenSent(() => pageUi.goTo(`${serverUrl("/main")}?apt=n`));
  }

  updateNow = updateClientNow;

  openAbout(): void {
    // The view appears at once, and its text follows when the reply arrives, because loading isn't
    // awaited.
    viewport.show(this.aboutPanel);
    void this.aboutPanel.loadAboutPage();
  }
}

export class AboutPanel implements ViewPanel {
  readonly name = "MainAbout"; // names this view in the page's address
  readonly component = markComponentRaw(About);
  readonly pageMarkup = ref("");

  GoBack(): void {
    // Requires a main page whose settings panel exists, as is the case when this view was opened
    // from there.
    viewport.show(mainPage()!.pnlSetting!, "back");
  }

  async loadAboutPage(): Promise<void> {
    // Text that has arrived is reused for later openings. After a status other than 200, the next
    // opening sends the request again.
    if (this.pageMarkup.value) return;
    const url = serverUrl(`/about/${GetLocale()}.htm`);
    const response = await send({ method: "GET", url, signal: AbortSignal.timeout(3000) });
    if (response.status === 200) this.pageMarkup.value = response.text;
  }
}
