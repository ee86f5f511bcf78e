/**
 * Host, session and login that the phone app keeps for its next start. Each is a saved text, except for the user's name and
 * password digest, which are in the phone's protected storage.
 *
 * A login is valid only if the same mark is stored in both places:
 * - Logging out deletes the text with the mark, which also works on a full phone.
 * - If the protected storage is full, it still contains the previous login, with another mark.
 * - The mark begins with the host: a proof made with the digest must never be sent to another one.
 *
 * Third-party code reads some of the values from the phone's database.
 */
import { environment } from "../app/address.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { sessionCookie } from "./session.ts";

export interface SavedLogin {
  user: string;
  /** 20 raw bytes, stored as hexadecimal text. */
  digest: string;
}

const [hostNote, loginNote, sessionNote] = ["host", "login", "session"];

/** "" if the user hasn't chosen one yet. */
export const savedHost = async (): Promise<string> => (await phone()?.readSavedText(hostNote)) ?? "";

export async function saveHost(host: string): Promise<void> {
  const device = phone();
  // if the host can't be stored, the old one would be wrong, so the app asks again
  if (!(await device?.writeSavedText(hostNote, host))) await device?.writeSavedText(hostNote, "");
  void device?.writeLocal("qx_domain", host);
  void device?.writeLocal("qx_islogin", "false");
}

/** The mark of the login at the current host; "" if there is none. */
async function currentMark(): Promise<string> {
  const mark = (await phone()?.readSavedText(loginNote)) ?? "";
  return mark.startsWith(`${environment.serverBase} `) ? mark : "";
}

export const isLoginKept = async (): Promise<boolean> => (await currentMark()) !== "";

export async function readSavedLogin(): Promise<SavedLogin | null> {
  const [device, mark] = [phone(), await currentMark()];
  if (!device || mark === "" || (await device.readSecret(loginNote)) !== mark) return null;
  const [user, digest] = [await device.readSecret("uname"), CConfig.HexToBlob(await device.readSecret("bsha1"))];
  return user !== "" && digest !== "" ? { user, digest } : null;
}

/** Session id for the next start of the app; "" if there is none. */
export const savedSession = async (): Promise<string> =>
  (await isLoginKept()) ? ((await phone()?.readSavedText(sessionNote)) ?? "") : "";

export async function saveSession(id: string): Promise<void> {
  void phone()?.writeLocal(sessionCookie, id);
  await phone()?.writeSavedText(sessionNote, id);
}

/** Call it after the server has accepted the login. The previous login is removed even if this one can't be stored. */
export async function saveLogin({ user, digest }: SavedLogin, session: string): Promise<void> {
  const device = phone();
  if (!device) return;
  await Promise.all([loginNote, sessionNote].map((note) => device.writeSavedText(note, "")));
  const mark = `${environment.serverBase} ${Date.now()}${Math.random()}`;
  const secrets = { uname: user, bsha1: CConfig.BlobToHex(digest, false, ""), [loginNote]: mark };
  // the mark is last, so that an incomplete login isn't valid
  for (const [key, value] of Object.entries(secrets)) if (!(await device.writeSecret(key, value))) break;
  await device.writeSavedText(loginNote, mark);
  await saveSession(session);
}

/** The first step invalidates the login; the others only clean up. */
export async function forgetLogin(): Promise<void> {
  const device = phone();
  await device?.writeSavedText(loginNote, "");
  void device?.writeLocal("qx_islogin", "false");
  await Promise.all([saveSession(""), device?.writeSecret("uname", ""), device?.writeSecret("bsha1", "")]);
}
