import { reactive } from "vue";
import { environment, serverUrl } from "../../app/address.ts";
import { showFailure } from "../../app/boxes.ts";
import { pageLanguage, SetLocale } from "../../app/locale.ts";
import { lpk, setMainPack } from "../../app/lpk.ts";
import { loadTexts } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";
import { retryLoadingUntilDone } from "../../app/retry.ts";
import { screens, withLoadMask } from "../../app/screens.ts";
import { sessionLost } from "../../app/session-end.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import { CLoginMgr } from "../../net/login.ts";
import { hasSavedLogin, saveHost } from "../../net/saved-login.ts";
import { relogin } from "../../net/session.ts";
import type { ServerProbe } from "../boot/version.ts";

/** Error texts by status, for responses without an error id. null: a name that can't be sent in a header must be wrong. */
const reasons = new Map<number | null, string>([
  [410, "Specified host does not providing RA VIV service"],
  [600, "err.websvo.busy"],
  [null, "err.websvo.auth"],
]);

/** The login page. Goes to the main page if there is a session or a saved login, and otherwise shows its form. */
export class LoginApp {
  readonly mdlLoginMgr = new CLoginMgr();
  readonly form = reactive({
    shown: false,
    title: "",
    user: "",
    password: "",
    stay: false,
    busy: false,
    /** True if the session of the main page has ended. The form then says so. */
    hasEnded: sessionLost.isSet,
  });
  focusField: (field: "user" | "password") => void = () => {};

  async launch(probe: ServerProbe): Promise<void> {
    this.form.stay = environment.isNative;
    SetLocale((await this.mdlLoginMgr.AutoPickLanguage()) || "chs");
    const readTexts = async () => setMainPack(await loadTexts("login"));
    const texts = readTexts().catch(() => {
      // shows the texts' keys, which are readable English
      setMainPack(new CLangPack());
      void retryLoadingUntilDone(readTexts);
    });
    // the phone app may still have a session although its user has logged out
    const mayBeLive = !environment.isNative || (await hasSavedLogin());
    const [live] = await Promise.all([mayBeLive && this.mdlLoginMgr.VerifySession(), texts]);
    await this.ProcessVerifySessionResult(live || (mayBeLive && (await relogin())), probe);
  }

  async ProcessVerifySessionResult(live: boolean, probe?: ServerProbe): Promise<void> {
    if (live) {
      screens.goToMain();
      return;
    }
    // another person may log in next
    void phone()?.removeUserData?.();
    phone()?.preparePush?.();
    this.form.title = await this.mdlLoginMgr.GetSystemTitle();
    if (this.form.title) document.title = this.form.title;
    document.documentElement.lang = pageLanguage();
    this.form.shown = true;
    await phone()?.writeLocal("qx_islogin", "false");
    if (probe?.isWrongHost) this.leaveForeignHost();
  }

  private leaveForeignHost(): void {
    screens.alert(lpk("Specified host does not providing RA VIV service"));
    if (environment.isNative) void this.OnResetHostName();
    else history.back();
  }

  SetRememberMe(stay = !this.form.stay): void {
    this.form.stay = stay;
  }

  /** Does nothing while another login is running. */
  async OnLogin(): Promise<void> {
    const { user, password, stay, busy } = this.form;
    if (busy) return;
    if (user === "" || password === "") {
      this.focusField(user === "" ? "user" : "password");
      return;
    }
    this.form.busy = true;
    const logIn = async () => this.mdlLoginMgr.logIn(user, password, stay, false, await phone()?.pushDevice());
    const reply = await withLoadMask(logIn());
    if (reply.bReqIsOk) {
      screens.goToMain();
      return;
    }
    this.form.busy = false;
    const reason = reasons.get(this.mdlLoginMgr.nStatus) ?? "err.network";
    const failure = { stErrId: reply.stErrorId || reason, stErrMsg: reply.iReturnData };
    showFailure("Unable to accomplish the specified operation", failure, () => this.focusField("password"));
  }

  /** Only in the phone app: forgets the host and goes to the page that asks for one. */
  async OnResetHostName(): Promise<void> {
    if (!phone()) return;
    await saveHost("");
    screens.goTo(`${environment.fendRoot}/local_select_host.html`);
  }

  openDesktop(): void {
    screens.goTo(`${serverUrl("/login")}?apt=n`);
  }
}
