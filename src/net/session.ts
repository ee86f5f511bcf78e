/** The session cookie, and the login that replaces a lost session in the phone app. */
import { RemoveCookieVarible, SetCookieVarible } from "../app/page.ts";
import { phone } from "../app/phone.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { shareInFlight } from "../core/shared-work.ts";

export const sessionCookie = "QXFE_SID";

/** Sets the session cookie for all later requests; "" deletes it. */
export async function setSessionCookie(id: string): Promise<void> {
  const device = phone();
  if (device?.setCookie) await device.setCookie(sessionCookie, id).catch(() => {});
  else if (id !== "") SetCookieVarible(sessionCookie, id);
  else if (globalThis.document) RemoveCookieVarible(sessionCookie);
}

let login = async (): Promise<boolean> => false;
export const setRelogin = (newLogin: typeof login): void => {
  login = newLogin;
};

const sessions = new LatestOnly();
/** Call this before a request. The returned function returns true as long as the session is the same. */
export const currentSession = sessions.peek;

const loginOnce = shareInFlight(async () => {
  const hasSession = await login().catch(() => false);
  if (hasSession) sessions.cancel();
  return hasSession;
});

/** Logs in once for all requests that have lost the session. Returns true if there is a new session. */
export const relogin = async (isLatest = currentSession()): Promise<boolean> => !isLatest() || loginOnce();
