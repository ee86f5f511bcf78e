import { reactive } from "vue";
import { environment, serverUrl } from "../../app/address.ts";
import { showFailure } from "../../app/boxes.ts";
import { getLanguageTag, SetLocale } from "../../app/locale.ts";
import { lpk, setLanguagePack } from "../../app/lpk.ts";
import { loadPageTexts } from "../../app/page.ts";
import { pageUi, withLoadMask } from "../../app/page-ui.ts";
import { phone } from "../../app/phone.ts";
import { retryLoadingUntilDone } from "../../app/retry.ts";
import { sessionLostFlag } from "../../app/session-end.ts";
import { readSessionStorage, writeSessionStorage } from "../../app/web-storage.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import { CLoginMgr } from "../../net/login.ts";
import { hasSavedLogin, saveHost } from "../../net/saved-login.ts";
import { relogin } from "../../net/session.ts";
import type { ServerProbeResult } from "../boot/version.ts";

/** Error texts by status, for responses without an error id. null: a name that can't be sent in a header must be wrong. */
const errorIdByStatus = new Map<number | null, string>([
  [0, "err.network"],
  [410, "Specified host does not providing RA VIV service"],
  [600, "err.websvo.busy"],
  [null, "err.websvo.auth"],
]);

/** Time in ms when this page last opened the main page again with the session that the main page had lost. */
const lastReturnKey = "lastReturnToMain";
const minReturnIntervalMs = 5 * 60_000;

/**
 * False if the main page has lost the same session twice within minutes, although the server accepts it here. Otherwise both
 * pages could open each other endlessly.
 */
function mayReturnToMain(): boolean {
  if (!sessionLostFlag.isSet) return true;
  const mayReturn = Date.now() - Number(readSessionStorage(lastReturnKey)) > minReturnIntervalMs;
  // without the time, a reload tries the session again
  writeSessionStorage(lastReturnKey, mayReturn ? String(Date.now()) : null);
  return mayReturn;
}

/** The login page. Goes to the main page if there is a session or a saved login, and otherwise shows its form. */
export class LoginApp {
  readonly loginMgr = new CLoginMgr();
  readonly form = reactive({
    isShown: false,
    title: "",
    user: "",
    password: "",
    staysLoggedIn: false,
    isLoggingIn: false,
    /** True if the session of the main page has ended. The form then says so. */
    hasSessionEnded: sessionLostFlag.isSet,
  });
  focusField: (field: "user" | "password") => void = () => {};

  async launch(probe: ServerProbeResult): Promise<void> {
    this.form.staysLoggedIn = environment.isNative;
    SetLocale((await this.loginMgr.AutoPickLanguage()) || "chs");
    const loadLoginTexts = async () => setLanguagePack(await loadPageTexts("login"));
    const textsPromise = loadLoginTexts().catch(() => {
      // shows the texts' keys, which are readable English
      setLanguagePack(new CLangPack());
      void retryLoadingUntilDone(loadLoginTexts);
    });
    // the phone app may still have a session although its user has logged out
    const mayHaveSession = !environment.isNative || (await hasSavedLogin());
    const [isSessionValid] = await Promise.all([mayHaveSession && this.loginMgr.VerifySession(), textsPromise]);
    const hasLiveSession = isSessionValid && mayReturnToMain();
    await this.goToMainOrShowForm(hasLiveSession || (mayHaveSession && (await relogin())), probe);
  }

  async goToMainOrShowForm(isLoggedIn: boolean, probe?: ServerProbeResult): Promise<void> {
    if (isLoggedIn) {
      pageUi.goToMain();
      return;
    }
    // another person may log in next
    void phone()?.removeUserData?.();
    phone()?.preparePush?.();
    this.form.title = await this.loginMgr.GetSystemTitle();
    if (this.form.title) document.title = this.form.title;
    document.documentElement.lang = getLanguageTag();
    this.form.isShown = true;
    await phone()?.writeLocal("qx_islogin", "false");
    if (probe?.isWrongHost) this.leaveWrongHost();
  }

  private leaveWrongHost(): void {
    pageUi.alert(lpk("Specified host does not providing RA VIV service"));
    if (environment.isNative) void this.resetHost();
    else history.back();
  }

  /** Does nothing while another login is running. */
  async submit(): Promise<void> {
    const { user, password, staysLoggedIn, isLoggingIn } = this.form;
    if (isLoggingIn) return;
    if (user === "" || password === "") {
      this.focusField(user === "" ? "user" : "password");
      return;
    }
    this.form.isLoggingIn = true;
    const sendLogin = async () =>
      this.loginMgr.logIn(user, password, staysLoggedIn, false, await phone()?.getPushDevice());
    const reply = await withLoadMask(sendLogin());
    if (reply.bReqIsOk) {
      pageUi.goToMain();
      return;
    }
    this.form.isLoggingIn = false;
    const errorId = errorIdByStatus.get(this.loginMgr.nStatus) ?? "";
    const failure = { stErrId: reply.stErrorId || errorId, stErrMsg: reply.iReturnData };
    showFailure("Unable to accomplish the specified operation", failure, () => this.focusField("password"));
  }

  /** Only in the phone app: forgets the host and goes to the page that asks for one. */
  async resetHost(): Promise<void> {
    if (!phone()) return;
    await saveHost("");
    pageUi.goTo(`${environment.clientRootUrl}/local_select_host.html`);
  }

  openDesktopVersion(): void {
    pageUi.goTo(`${serverUrl("/login")}?apt=n`);
  }
}
