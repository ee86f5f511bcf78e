import { environment, GetXhrQueryString, serverUrl } from "../app/address.ts";
import { GetLocale } from "../app/locale.ts";
import { retryOnTimeout } from "../app/network.ts";
import { type PushDevice, phone } from "../app/phone.ts";
import { screens } from "../app/screens.ts";
import { loadHostSettings, loadSettings } from "../app/settings.ts";
import { pause } from "../core/pause.ts";
import { BlobSha1, HexHmacSha1 } from "../core/sha1.ts";
import { CBaseModel } from "./base-model.ts";
import { MIMETYPE } from "./content-types.ts";
import { foreignHtmlError } from "./foreign-html.ts";
import { forgetLogin, hasSavedLogin, readSavedLogin, type SavedLogin, saveLogin, saveSession } from "./saved-login.ts";
import { setSessionCookie } from "./session.ts";
import { type Reply, send, type Transport } from "./transport.ts";

export interface LoginReply {
  bReqIsOk: boolean;
  stErrorId: string;
  iReturnData: string;
}

const maxRetries = 10;
/** Error id that the server sends if the challenge is unknown or has already been used. */
const invalidChallenge = "err.websvo.invalid_session";
const failed: LoginReply = { bReqIsOk: false, stErrorId: "", iReturnData: "" };

async function leaveForProductSite(): Promise<LoginReply> {
  screens.goTo((await loadSettings()).productSite);
  // the phone app opens the site in the browser and keeps its own page, so the login must end with a result
  return environment.isNative ? failed : new Promise(() => {});
}

function asReply(reply: Reply): LoginReply {
  const foreign = foreignHtmlError(reply);
  if (foreign) return { ...failed, stErrorId: foreign };
  return { bReqIsOk: reply.status === 200, stErrorId: reply.header("X-HelpID") ?? "", iReturnData: reply.text };
}

/**
 * Returns the user's name and password digest, or an error id if the company's settings can't be loaded. The digest
 * needs their `schemeTag`: with a wrong one, the server would refuse the right password.
 */
async function typedLogin(typed: string, password: string): Promise<SavedLogin | string> {
  const user = typed.toLowerCase().trim();
  const settings = await loadHostSettings().catch((error) =>
    error instanceof SyntaxError ? "mob.The company's settings can't be read" : "err.network",
  );
  return typeof settings === "string"
    ? settings
    : { user, digest: BlobSha1(`${user}:${settings.schemeTag}:${password}`) };
}

type LoginCallback = (reply: LoginReply) => unknown;
type QueryCallback = (this: never, bOk: boolean, ...rest: string[]) => unknown;

/** Logs in by challenge and response. The password itself is never sent. */
export class CLoginMgr extends CBaseModel {
  nRetryCount = 0;
  m_stSID = "";
  /** Status of the last login response; null if the request couldn't be sent. */
  nStatus: number | null = null;

  async LoginBegin(bStayLoggedIn: boolean, fnCb?: LoginCallback): Promise<LoginReply> {
    const result = await this.begin(bStayLoggedIn).catch(() => failed);
    fnCb?.(result);
    return result;
  }

  private async begin(stay: boolean): Promise<LoginReply> {
    this.m_stSID = "";
    for (;;) {
      await setSessionCookie("");
      let isRepeated = false;
      const reply = await this.sendStep("/KVB/Auth/LoginBegin", stay ? { "X-StayLoggedIn": "yes" } : {}, (request) =>
        // the phone app can't abort a request, and a late response would replace the cookie of the new session
        environment.isNative
          ? send(request)
          : retryOnTimeout((attempt, isRetry) => {
              isRepeated ||= isRetry;
              return send({ ...request, ...attempt });
            }),
      );
      if (reply.status === 410) return leaveForProductSite();
      if (reply.status !== 600) {
        const result = asReply(reply);
        if (!result.bReqIsOk) return result;
        this.m_stSID = reply.header("X-SID") ?? "";
        // each response stores its challenge in the cookie, which may now contain that of another attempt
        if (isRepeated) await setSessionCookie(this.m_stSID);
        return this.m_stSID === "" ? failed : result;
      }
      if (this.nRetryCount >= maxRetries) return leaveForProductSite();
      this.nRetryCount += 1;
      await pause(1000);
    }
  }

  async LoginAnswer(
    stUser: string,
    stPassword: string,
    fnCb?: LoginCallback | null,
    bStored = false,
    iPush: Partial<PushDevice> = {},
  ): Promise<LoginReply> {
    const result = await this.answer(stUser, stPassword, bStored, iPush).catch(() => failed);
    fnCb?.(result);
    return result;
  }

  private async answer(
    user: string,
    password: string,
    stored: boolean,
    push: Partial<PushDevice>,
  ): Promise<LoginReply> {
    const login = stored ? await readSavedLogin() : await typedLogin(user, password);
    if (!login) return failed;
    if (typeof login === "string") return { ...failed, stErrorId: login };
    const { nPlatform, stToken } = push;
    const reply = await this.sendStep("/KVB/Auth/LoginAnswer", {
      "X-User": login.user,
      "X-Answer": HexHmacSha1(login.digest, this.m_stSID),
      ...(nPlatform && stToken ? { "X-PSP": String(nPlatform), "X-DevID": stToken } : {}),
    });
    if (reply.status === 410) return leaveForProductSite();
    const result = asReply(reply);
    // a wrong password must not replace the saved login
    if (result.bReqIsOk) await (stored ? saveSession(this.m_stSID) : saveLogin(login, this.m_stSID));
    return result;
  }

  /**
   * Runs both steps. Browsers and phones sometimes send a request twice. The server then refuses the challenge, because
   * it has already been used. In this case, both steps are repeated once with a new challenge.
   */
  async logIn(user: string, password: string, stay: boolean, stored = false, push?: PushDevice): Promise<LoginReply> {
    for (let isRetry = false; ; isRetry = true) {
      const firstStep = await this.LoginBegin(stay);
      if (!firstStep.bReqIsOk) return firstStep;
      const reply = await this.LoginAnswer(user, password, null, stored, push);
      if (isRetry || reply.stErrorId !== invalidChallenge) return reply;
    }
  }

  private async sendStep(path: string, headers: Record<string, string>, transport: Transport = send): Promise<Reply> {
    this.nStatus = null;
    const common = { "Content-Type": MIMETYPE.INI, Accept: MIMETYPE.INI, "X-Locale": GetLocale() };
    const url = serverUrl(path) + GetXhrQueryString();
    const reply = await transport({ method: "GET", url, headers: { ...common, ...headers } });
    this.nStatus = reply.status;
    return reply;
  }

  /** The callback gets: success, the locale that the server has chosen, error id, error message. */
  async AutoPickLanguage(fnCb?: QueryCallback | null, scope: unknown = this): Promise<string> {
    const outcome = await this.query("AutoPickLanguage");
    const locale = (outcome.bOk && outcome.reply?.header("X-Locale")) || "";
    fnCb?.call(scope as never, outcome.bOk, locale, outcome.stErrId, outcome.stErrMsg);
    return locale;
  }

  async GetSystemTitle(fnCb?: QueryCallback | null, scope: unknown = this): Promise<string> {
    const outcome = await this.query("GetTitle");
    const title = outcome.cfgResult.ReadString("", "Title");
    fnCb?.call(scope as never, outcome.bOk, title, outcome.stErrId, outcome.stErrMsg);
    return title;
  }

  async VerifySession(fnCb?: QueryCallback | null, scope: unknown = this): Promise<boolean> {
    const outcome = await this.query("VerifySession");
    fnCb?.call(scope as never, outcome.bOk, outcome.stErrId, outcome.stErrMsg);
    return outcome.bOk;
  }

  private query(call: string) {
    return this.Ajax({ stUrl: `/KVB/CLI/${call}`, stMethod: "GET", bShowLoadMask: false, bLoginInvoke: true });
  }
}

/** False for lockouts, expired challenges and network errors: they don't mean that the saved login is wrong. */
const isWrongLogin = (id: string): boolean =>
  !["", "err.websvo.auth_cd", invalidChallenge].includes(id) && !id.startsWith("err.network");

/**
 * Replaces a lost session without asking the user. Deletes the saved login only if the server refuses it, or if it is
 * incomplete.
 */
export async function loginWithSavedLogin(): Promise<boolean> {
  const device = phone();
  if (!environment.isNative || !device || !(await hasSavedLogin())) return false;
  if (!(await readSavedLogin())) {
    await forgetLogin();
    return false;
  }
  const login = new CLoginMgr();
  const result = await login.logIn("", "", true, true, await device.getPushDevice());
  // without a challenge, or while the server is busy (600), the login hasn't been checked
  const wasChecked = login.m_stSID !== "" && login.nStatus !== 600;
  if (!result.bReqIsOk && wasChecked && isWrongLogin(result.stErrorId)) await forgetLogin();
  return result.bReqIsOk;
}
