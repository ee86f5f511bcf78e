/**
 * What the phone keeps of a login, so that its user needn't type it again: the digest, and the session.
 *
 * The phone's stores may be full, broken or silent, and then still hold what was to go. So both are kept under a mark that
 * every login makes anew, and count only while the page's own storage has the same one. Logging out takes that away,
 * which needs no room and no plugin. The mark names its host: no other one may ever see a proof made with the digest.
 */
import { place } from "../app/address.ts";
import { readInPage, writeInPage } from "../app/page-store.ts";
import { type Phone, phone } from "../app/phone.ts";
import { sessionCookie } from "./session.ts";

export interface SavedLogin {
  user: string;
  digest: string;
}

/** The digest is 20 raw bytes, zero among them: stores keep it as hexadecimal text. */
const encode = (digest: string): string =>
  Array.from(digest, (byte) => byte.charCodeAt(0).toString(16).padStart(2, "0")).join("");
const decode = (text: string): string =>
  (text.match(/../g) ?? []).map((pair) => String.fromCharCode(Number.parseInt(pair, 16))).join("");

/** In the page's storage, and in the protected one. */
const markKey = "login";
const sessionMarkKey = "session_login";

/** "" when nobody is logged in here. */
function markNow(): string {
  const mark = readInPage(markKey);
  return mark.startsWith(`${place.serverBase} `) ? mark : "";
}

/** Without a mark nothing that the phone still has lets anybody in, a session neither. */
export const isLoginKept = (): boolean => markNow() !== "";

/** In this order, with the mark at the end: what can't be kept whole doesn't count. */
async function keep(write: Phone["writeLocal"], ...values: [key: string, value: string][]): Promise<void> {
  for (const [key, value] of values) if (!(await write(key, value))) return;
}

export async function readSavedLogin(): Promise<SavedLogin | null> {
  const device = phone();
  if (!device || !isLoginKept() || (await device.readSecret(markKey)) !== markNow()) return null;
  const [user, digest] = [await device.readSecret("uname"), decode(await device.readSecret("bsha1"))];
  return user !== "" && digest !== "" ? { user, digest } : null;
}

/** For the next start of the app; "" when there is none. */
export async function savedSession(): Promise<string> {
  const device = phone();
  if (!device || !isLoginKept() || (await device.readLocal(sessionMarkKey)) !== markNow()) return "";
  return (await device.readLocal(sessionCookie)) ?? "";
}

export async function saveSession(id: string): Promise<void> {
  const device = phone();
  if (device) await keep(device.writeLocal, [sessionCookie, id], [sessionMarkKey, markNow()]);
}

/** Of a login that the server has accepted. What was kept before counts no more, whether or not this one can be kept. */
export async function saveLogin({ user, digest }: SavedLogin, session: string): Promise<void> {
  const device = phone();
  if (!device) return;
  writeInPage(markKey, "");
  const mark = `${place.serverBase} ${Date.now()}${Math.random()}`;
  await keep(device.writeSecret, ["uname", user], ["bsha1", encode(digest)], [markKey, mark]);
  writeInPage(markKey, mark);
  await saveSession(session);
}

/** With the first line nobody is logged in any more; the rest clears up. */
export async function forgetLogin(): Promise<void> {
  const device = phone();
  if (!device) return;
  writeInPage(markKey, "");
  await Promise.all([
    device.writeSecret("uname", "").then(() => device.writeSecret("bsha1", "")),
    device.writeLocal(sessionCookie, "").then(() => device.writeLocal("qx_islogin", "false")),
  ]);
}
