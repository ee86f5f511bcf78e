/** The session cookie, and the login that replaces a lost session in the phone app. */
import { RemoveCookieVarible, RetriveCookieVarible, SetCookieVarible } from "../app/page.ts";
import { phone } from "../app/phone.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";

export const sessionCookieName = "QXFE_SID";

/** Replaces the session's id in the phone app, whose pages can't read the cookie. Changes whenever a login begins. */
let phoneSessionToken = "";

/** Returns a text that differs for each session. */
export const readSessionId = (): string => phoneSessionToken || RetriveCookieVarible(sessionCookieName);

/** Sets the session cookie for all later requests; "" deletes it. */
export async function setSessionCookie(id: string): Promise<void> {
  const device = phone();
  if (device?.setCookie) {
    await device.setCookie(sessionCookieName, id).catch(() => {});
    phoneSessionToken = makeToken();
  } else if (id !== "") SetCookieVarible(sessionCookieName, id);
  else if (globalThis.document) RemoveCookieVarible(sessionCookieName);
}

let logInAgain = async (): Promise<boolean> => false;
export const setRelogin = (newLogin: typeof logInAgain): void => {
  logInAgain = newLogin;
};

const sessionTracker = new LatestOnly(); // shows whether a new session has begun
/** Call this before a request. The returned function returns true as long as the session is the same. */
export const makeSameSessionCheck = sessionTracker.peek;

const joinOrStartLogin = shareInFlight(async () => {
  const hasSession = await logInAgain().catch(() => false);
  if (hasSession) sessionTracker.cancel();
  return hasSession;
});

/** Logs in once for all requests that have lost the session. Returns true if there is a new session. */
export const relogin = async (isSameSession = makeSameSessionCheck()): Promise<boolean> =>
  !isSameSession() || joinOrStartLogin();
