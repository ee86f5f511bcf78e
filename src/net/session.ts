/** A phone replaces a lost session by its saved login, once for all requests that wait for it. */
import { RemoveCookieVarible, SetCookieVarible } from "../app/page.ts";
import { phone } from "../app/phone.ts";

export const sessionCookie = "QXFE_SID";

/** The session that goes with every request from now on; "" for none. */
export async function useSession(id: string): Promise<void> {
  const device = phone();
  if (device?.setCookie) await device.setCookie(sessionCookie, id).catch(() => {});
  else if (id !== "") SetCookieVarible(sessionCookie, id);
  else if (globalThis.document) RemoveCookieVarible(sessionCookie);
}

export type Relogin = () => Promise<boolean>;

let login: Relogin = async () => false;
let running: Promise<boolean> | null = null;
let age = 0;

export const setRelogin = (newLogin: Relogin): void => {
  login = newLogin;
};

/** Grows with every new session, so that an answer to an older one can be told. */
export const sessionAge = (): number => age;

/** Logs in again, or joins the login on its way; true when a newer session is there. */
export function renewSession(since = age): Promise<boolean> {
  if (since < age) return Promise.resolve(true);
  running ??= login()
    .catch(() => false)
    .then((ok) => {
      if (ok) age += 1;
      running = null;
      return ok;
    });
  return running;
}
