/** A phone replaces a lost session by its saved login, once for all requests that wait for it. */
import { RemoveCookieVarible, SetCookieVarible } from "../app/page.ts";
import { phone } from "../app/phone.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { shareInFlight } from "../core/shared-work.ts";

export const sessionCookie = "QXFE_SID";

/** The session that goes with every request from now on; "" for none. */
export async function useSession(id: string): Promise<void> {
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
/** Taken before a request; tells later whether no newer session has come since. */
export const currentSession = sessions.peek;

const logInAgain = shareInFlight(async () => {
  const isIn = await login().catch(() => false);
  if (isIn) sessions.cancel();
  return isIn;
});

/** Logs in again, or joins the login on its way; true when a newer session is there. */
export const relogin = async (isNewest = currentSession()): Promise<boolean> => !isNewest() || logInAgain();
