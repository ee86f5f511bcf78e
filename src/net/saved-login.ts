/**
 * Which host was chosen on this phone, and whose login counts there: a small file each. That of a login is written before
 * the login goes on, and logging out takes it away, which needs no room. Session and saved login count only beside it.
 *
 * The protected store may be full, and then still hold the login before. So the file's mark stands there, too. It names its
 * host: no other one may ever see a proof made with the digest.
 *
 * Others look for some of it in the phone's small table.
 */
import { environment } from "../app/address.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { sessionCookie } from "./session.ts";

export interface SavedLogin {
  user: string;
  /** 20 raw bytes, zero among them: stores keep it as hexadecimal text. */
  digest: string;
}

const [hostNote, loginNote, sessionNote] = ["host", "login", "session"];

/** "" before somebody has chosen one. */
export const savedHost = async (): Promise<string> => (await phone()?.readNote(hostNote)) ?? "";

export async function saveHost(host: string): Promise<void> {
  const device = phone();
  // one that can't be kept is asked for again: the one before would be wrong
  if (!(await device?.writeNote(hostNote, host))) await device?.writeNote(hostNote, "");
  void device?.writeLocal("qx_domain", host);
  void device?.writeLocal("qx_islogin", "false");
}

/** "" when nobody is logged in here. */
async function markNow(): Promise<string> {
  const mark = (await phone()?.readNote(loginNote)) ?? "";
  return mark.startsWith(`${environment.serverBase} `) ? mark : "";
}

export const isLoginKept = async (): Promise<boolean> => (await markNow()) !== "";

export async function readSavedLogin(): Promise<SavedLogin | null> {
  const [device, mark] = [phone(), await markNow()];
  if (!device || mark === "" || (await device.readSecret(loginNote)) !== mark) return null;
  const [user, digest] = [await device.readSecret("uname"), CConfig.HexToBlob(await device.readSecret("bsha1"))];
  return user !== "" && digest !== "" ? { user, digest } : null;
}

/** For the next start of the app; "" when there is none. */
export const savedSession = async (): Promise<string> =>
  (await isLoginKept()) ? ((await phone()?.readNote(sessionNote)) ?? "") : "";

export async function saveSession(id: string): Promise<void> {
  void phone()?.writeLocal(sessionCookie, id);
  await phone()?.writeNote(sessionNote, id);
}

/** Of a login that the server has accepted. What was kept before counts no more, whether or not this one can be kept. */
export async function saveLogin({ user, digest }: SavedLogin, session: string): Promise<void> {
  const device = phone();
  if (!device) return;
  await Promise.all([loginNote, sessionNote].map((note) => device.writeNote(note, "")));
  const mark = `${environment.serverBase} ${Date.now()}${Math.random()}`;
  const secrets = { uname: user, bsha1: CConfig.BlobToHex(digest, false, ""), [loginNote]: mark };
  // in this order: half a login doesn't count
  for (const [key, value] of Object.entries(secrets)) if (!(await device.writeSecret(key, value))) break;
  await device.writeNote(loginNote, mark);
  await saveSession(session);
}

/** With the first line nobody is logged in any more; the rest clears up. */
export async function forgetLogin(): Promise<void> {
  const device = phone();
  await device?.writeNote(loginNote, "");
  void device?.writeLocal("qx_islogin", "false");
  await Promise.all([saveSession(""), device?.writeSecret("uname", ""), device?.writeSecret("bsha1", "")]);
}
