import { environment, makeCacheBustingQuery, serverUrl } from "../app/address.ts";
import { GetLocale } from "../app/locale.ts";
import { retryOnTimeout } from "../app/network.ts";
import { pageUi } from "../app/page-ui.ts";
import { type PushDevice, phone } from "../app/phone.ts";
import { loadHostSettings, loadSettings } from "../app/settings.ts";
import { addAliases } from "../core/aliases.ts";
import { pause } from "../core/pause.ts";
import { HexHmacSha1, sha1AsBinaryString } from "../core/sha1.ts";
import { CBaseModel } from "./base-model.ts";
import { MIMETYPE } from "./content-types.ts";
import { findProxyErrorId } from "./proxy-page.ts";
import { forgetLogin, hasSavedLogin, readSavedLogin, type SavedLogin, saveLogin, saveSession } from "./saved-login.ts";
import { setSessionCookie } from "./session.ts";
import { type Reply, sendEvenIfBlocked, type Transport } from "./transport.ts";

export interface LoginReply {
  bReqIsOk: boolean;
  stErrorId: string;
  iReturnData: string;
}

const maxRetries = 10;
const invalidChallengeErrorId = "err.websvo.invalid_session"; // the challenge is unknown or has already been used
const failedReply: LoginReply = { bReqIsOk: false, stErrorId: "", iReturnData: "" };

async function leaveForProductSite(): Promise<LoginReply> {
  pageUi.goTo((await loadSettings()).productSite);
  // the phone app opens the site in the browser and keeps its own page, so the login must end with a result
  return environment.isNative ? failedReply : new Promise(() => {});
}

function toLoginReply(reply: Reply): LoginReply {
  const proxyErrorId = findProxyErrorId(reply);
  if (proxyErrorId) return { ...failedReply, stErrorId: proxyErrorId };
  return { bReqIsOk: reply.status === 200, stErrorId: reply.header("X-HelpID") ?? "", iReturnData: reply.text };
}

/**
 * Returns the user's name and password digest, or an error id if the company's settings can't be loaded. The digest
 * needs their `schemeTag`: with a wrong one, the server would refuse the right password.
 */
async function makeLoginOrErrorId(typedName: string, password: string): Promise<SavedLogin | string> {
  const loginName = typedName.toLowerCase().trim();
  const settingsOrErrorId = await loadHostSettings().catch((error) =>
    error instanceof SyntaxError ? "mob.The company's settings can't be read" : "err.network",
  );
  return typeof settingsOrErrorId === "string"
    ? settingsOrErrorId
    : { user: loginName, digest: sha1AsBinaryString(`${loginName}:${settingsOrErrorId.schemeTag}:${password}`) };
}

type LoginCallback = (reply: LoginReply) => unknown;
type ServerAnswerCallback = (this: unknown, bOk: boolean, ...rest: string[]) => unknown;

/** Logs in by challenge and response. The password itself is never sent. */
export class CLoginMgr extends CBaseModel {
  nRetryCount = 0;
  m_stSID = "";
  /** Status of the last login response; null if the request couldn't be sent. */
  nStatus: number | null = null;

  async requestLoginChallenge(bStayLoggedIn: boolean, fnCb?: LoginCallback): Promise<LoginReply> {
    const result = await this.requestChallenge(bStayLoggedIn).catch(() => failedReply);
    fnCb?.(result);
    return result;
  }

  private async requestChallenge(staysLoggedIn: boolean): Promise<LoginReply> {
    this.m_stSID = "";
    for (;;) {
      await setSessionCookie("");
      let wasSentTwice = false;
      const reply = await this.sendLoginRequest(
        "/KVB/Auth/LoginBegin",
        staysLoggedIn ? { "X-StayLoggedIn": "yes" } : {},
        (request) =>
          // the phone app can't abort a request, and a late response would replace the cookie of the new session
          environment.isNative
            ? sendEvenIfBlocked(request)
            : retryOnTimeout((attempt, isRetry) => {
                wasSentTwice ||= isRetry;
                return sendEvenIfBlocked({ ...request, ...attempt });
              }),
      );
      if (reply.status === 410) return leaveForProductSite();
      if (reply.status !== 600) {
        const result = toLoginReply(reply);
        if (!result.bReqIsOk) return result;
        this.m_stSID = reply.header("X-SID") ?? "";
        // each response stores its challenge in the cookie, which may now contain that of another attempt
        if (wasSentTwice) await setSessionCookie(this.m_stSID);
        return this.m_stSID === "" ? failedReply : result;
      }
      if (this.nRetryCount >= maxRetries) return leaveForProductSite();
      this.nRetryCount += 1;
      await pause(1000);
    }
  }

  async answerLoginChallenge(
    stUser: string,
    stPassword: string,
    fnCb?: LoginCallback | null,
    bStored = false,
    iPush: Partial<PushDevice> = {},
  ): Promise<LoginReply> {
    const result = await this.answerChallenge(stUser, stPassword, bStored, iPush).catch(() => failedReply);
    fnCb?.(result);
    return result;
  }

  private async answerChallenge(
    user: string,
    password: string,
    usesSavedLogin: boolean,
    pushDevice: Partial<PushDevice>,
  ): Promise<LoginReply> {
    const loginOrErrorId = usesSavedLogin ? await readSavedLogin() : await makeLoginOrErrorId(user, password);
    if (!loginOrErrorId) return failedReply;
    if (typeof loginOrErrorId === "string") return { ...failedReply, stErrorId: loginOrErrorId };
    const { nPlatform, stToken } = pushDevice;
    const reply = await this.sendLoginRequest("/KVB/Auth/LoginAnswer", {
      "X-User": loginOrErrorId.user,
      "X-Answer": HexHmacSha1(loginOrErrorId.digest, this.m_stSID),
      ...(nPlatform && stToken ? { "X-PSP": String(nPlatform), "X-DevID": stToken } : {}),
    });
    if (reply.status === 410) return leaveForProductSite();
    const result = toLoginReply(reply);
    // a wrong password must not replace the saved login
    if (result.bReqIsOk) await (usesSavedLogin ? saveSession(this.m_stSID) : saveLogin(loginOrErrorId, this.m_stSID));
    return result;
  }

  /**
   * Runs both steps. Browsers and phones sometimes send a request twice. The server then refuses the challenge, because
   * it has already been used. In this case, both steps are repeated once with a new challenge.
   */
  async logIn(
    user: string,
    password: string,
    staysLoggedIn: boolean,
    usesSavedLogin = false,
    pushDevice?: PushDevice,
  ): Promise<LoginReply> {
    for (let isRetry = false; ; isRetry = true) {
      const challengeReply = await this.requestLoginChallenge(staysLoggedIn);
      if (!challengeReply.bReqIsOk) return challengeReply;
      const reply = await this.answerLoginChallenge(user, password, null, usesSavedLogin, pushDevice);
      if (isRetry || reply.stErrorId !== invalidChallengeErrorId) return reply;
    }
  }

  private async sendLoginRequest(
    path: string,
    headers: Record<string, string>,
    // without a session, the page can't check its user
    transport: Transport = sendEvenIfBlocked,
  ): Promise<Reply> {
    this.nStatus = null;
    const commonHeaders = { "Content-Type": MIMETYPE.INI, Accept: MIMETYPE.INI, "X-Locale": GetLocale() };
    const url = serverUrl(path) + makeCacheBustingQuery();
    const reply = await transport({ method: "GET", url, headers: { ...commonHeaders, ...headers } });
    this.nStatus = reply.status;
    return reply;
  }

  /** The callback gets: success, the locale that the server has chosen, error id, error message. */
  async AutoPickLanguage(fnCb?: ServerAnswerCallback | null, scope: unknown = this): Promise<string> {
    const outcome = await this.callWithoutLogin("AutoPickLanguage");
    const locale = (outcome.bOk && outcome.reply?.header("X-Locale")) || "";
    fnCb?.call(scope, outcome.bOk, locale, outcome.stErrId, outcome.stErrMsg);
    return locale;
  }

  async GetSystemTitle(fnCb?: ServerAnswerCallback | null, scope: unknown = this): Promise<string> {
    const outcome = await this.callWithoutLogin("GetTitle");
    const systemTitle = outcome.cfgResult.ReadString("", "Title");
    fnCb?.call(scope, outcome.bOk, systemTitle, outcome.stErrId, outcome.stErrMsg);
    return systemTitle;
  }

  async VerifySession(fnCb?: ServerAnswerCallback | null, scope: unknown = this): Promise<boolean> {
    const outcome = await this.callWithoutLogin("VerifySession");
    fnCb?.call(scope, outcome.bOk, outcome.stErrId, outcome.stErrMsg);
    return outcome.bOk;
  }

  private callWithoutLogin(callName: string) {
    return this.Ajax({ stUrl: `/KVB/CLI/${callName}`, stMethod: "GET", bShowLoadMask: false, bLoginInvoke: true });
  }
}

addAliases(CLoginMgr, {
  LoginBegin: "requestLoginChallenge",
  LoginAnswer: "answerLoginChallenge",
});

/** False for lockouts, expired challenges and network errors: they don't mean that the saved login is wrong. */
const isWrongLogin = (errorId: string): boolean =>
  !["", "err.websvo.auth_cd", invalidChallengeErrorId].includes(errorId) && !errorId.startsWith("err.network");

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
  const loginMgr = new CLoginMgr();
  const result = await loginMgr.logIn("", "", true, true, await device.getPushDevice());
  // without a challenge, or while the server is busy (600), the login hasn't been checked
  const wasLoginChecked = loginMgr.m_stSID !== "" && loginMgr.nStatus !== 600;
  if (!result.bReqIsOk && wasLoginChecked && isWrongLogin(result.stErrorId)) await forgetLogin();
  return result.bReqIsOk;
}
