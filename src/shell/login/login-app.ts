import { reactive } from "vue";
import { place, serverUrl } from "../../app/address.ts";
import { showFailure } from "../../app/boxes.ts";
import { pageLanguage, SetLocale } from "../../app/locale.ts";
import { lpk, setMainPack } from "../../app/lpk.ts";
import { loadTexts } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";
import { retryLoadingUntilDone } from "../../app/retry.ts";
import { masked, screens } from "../../app/screens.ts";
import { sessionLost } from "../../app/session-end.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import { CLoginMgr } from "../../net/login.ts";
import { isLoginKept, saveHost } from "../../net/saved-login.ts";
import { renewSession } from "../../net/session.ts";
import type { Probe } from "../boot/version.ts";

/** What is told when the server says nothing itself, but its status does. A name that can't be sent is nobody's. */
const reasons = new Map<number | null, string>([
  [410, "Specified host does not providing RA VIV service"],
  [600, "err.websvo.busy"],
  [null, "err.websvo.auth"],
]);

/** The login page: goes on to the main page as soon as it can, and asks for the password only when it must. */
export class LoginApp {
  readonly mdlLoginMgr = new CLoginMgr();
  readonly form = reactive({
    shown: false,
    title: "",
    user: "",
    password: "",
    stay: false,
    busy: false,
    /** Whoever comes from the main page learns why. */
    hasEnded: sessionLost.isSet,
  });
  /** Puts the cursor into a field. */
  focus: (field: "user" | "password") => void = () => {};

  RegistDomEleEvent(focus: LoginApp["focus"]): void {
    this.focus = focus;
  }

  async launch(probe: Probe): Promise<void> {
    this.form.stay = place.isNative;
    SetLocale((await this.mdlLoginMgr.AutoPickLanguage()) || "chs");
    const readTexts = async () => setMainPack(await loadTexts("login"));
    const texts = readTexts().catch(() => {
      // their keys can be read, too
      setMainPack(new CLangPack());
      void retryLoadingUntilDone(readTexts);
    });
    // a phone may still have the session of somebody who has logged out
    const mayBeLive = !place.isNative || (await isLoginKept());
    const [live] = await Promise.all([mayBeLive && this.mdlLoginMgr.VerifySession(), texts]);
    await this.ProcessVerifySessionResult(live || (mayBeLive && (await renewSession())), probe);
  }

  async ProcessVerifySessionResult(live: boolean, probe?: Probe): Promise<void> {
    if (live) {
      this.LoginSuccessJumpToMain();
      return;
    }
    // whoever logs in now may be somebody else
    void phone()?.removeBelongings?.();
    phone()?.preparePush?.();
    this.form.title = await this.mdlLoginMgr.GetSystemTitle();
    if (this.form.title) document.title = this.form.title;
    document.documentElement.lang = pageLanguage();
    this.form.shown = true;
    await phone()?.writeLocal("qx_islogin", "false");
    if (probe?.isForeign) this.leaveForeignHost();
  }

  private leaveForeignHost(): void {
    screens.alert(lpk("Specified host does not providing RA VIV service"));
    if (place.isNative) void this.OnResetHostName();
    else history.back();
  }

  SetRememberMe(stay = !this.form.stay): void {
    this.form.stay = stay;
  }

  /** One login at a time, however often the button is tapped. */
  async OnLogin(): Promise<void> {
    const { user, password, stay, busy } = this.form;
    if (busy) return;
    if (user === "" || password === "") {
      this.focus(user === "" ? "user" : "password");
      return;
    }
    this.form.busy = true;
    const logIn = async () => this.mdlLoginMgr.logIn(user, password, stay, false, await phone()?.pushDevice());
    const reply = await masked(logIn());
    if (reply.bReqIsOk) {
      this.LoginSuccessJumpToMain();
      return;
    }
    this.form.busy = false;
    const reason = reasons.get(this.mdlLoginMgr.nStatus) ?? "err.network";
    const failure = { stErrId: reply.stErrorId || reason, stErrMsg: reply.iReturnData };
    showFailure("Unable to accomplish the specified operation", failure, () => this.focus("password"));
  }

  LoginSuccessJumpToMain(): void {
    screens.goToMain();
  }

  /** On a phone: forgets the host and asks for another. */
  async OnResetHostName(): Promise<void> {
    if (!phone()) return;
    await saveHost("");
    screens.goTo(`${place.fendRoot}/local_select_host.html`);
  }

  openDesktop(): void {
    screens.goTo(`${serverUrl("/login")}?apt=n`);
  }
}
