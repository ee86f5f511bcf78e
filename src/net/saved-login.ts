/**
 * Host, session and login that the phone app keeps for its next start. Host and session are saved texts. The user's
 * name and the password digest are in the phone's protected storage.
 *
 * Each login has an id, a random text. The login is valid only if its id is stored as a saved text and also in the
 * protected storage:
 * - Logging out deletes the saved text, which also works on a full phone.
 * - If the protected storage is full, it still contains the previous login, with another id.
 * - The id begins with the host, because the login must never be sent to another one.
 *
 * Third-party code reads some of the values from the phone's database.
 */
import { environment } from "../app/address.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { sessionCookieName } from "./session.ts";

export interface SavedLogin {
  user: string;
  /** 20 raw bytes, stored as hexadecimal text. */
  digest: string;
}

const [hostKey, loginKey, sessionKey] = ["host", "login", "session"];

/** Returns "" if the user hasn't chosen a host yet. */
export const readSavedHost = async (): Promise<string> => (await phone()?.readSavedText(hostKey)) ?? "";

export async function saveHost(host: string): Promise<void> {
  const device = phone();
  // if the host can't be stored, delete the old one: the next start then asks for the host
  if (!(await device?.writeSavedText(hostKey, host))) await device?.writeSavedText(hostKey, "");
  void device?.writeLocal("qx_domain", host);
  void device?.writeLocal("qx_islogin", "false");
}

/** The id of the login at the current host; "" if there is none. */
async function readSavedLoginId(): Promise<string> {
  const savedLoginId = (await phone()?.readSavedText(loginKey)) ?? "";
  return savedLoginId.startsWith(`${environment.serverBaseUrl} `) ? savedLoginId : "";
}

export const hasSavedLogin = async (): Promise<boolean> => (await readSavedLoginId()) !== "";

export async function readSavedLogin(): Promise<SavedLogin | null> {
  const [device, savedLoginId] = [phone(), await readSavedLoginId()];
  if (!device || savedLoginId === "" || (await device.readSecret(loginKey)) !== savedLoginId) return null;
  const [user, digest] = [await device.readSecret("uname"), CConfig.HexToBlob(await device.readSecret("bsha1"))];
  return user !== "" && digest !== "" ? { user, digest } : null;
}

/** Session id for the next start of the app; "" if there is none. */
export const readSavedSession = async (): Promise<string> =>
  (await hasSavedLogin()) ? ((await phone()?.readSavedText(sessionKey)) ?? "") : "";

export async function saveSession(id: string): Promise<void> {
  void phone()?.writeLocal(sessionCookieName, id);
  await phone()?.writeSavedText(sessionKey, id);
}

/** Call this after the server has accepted the login. Removes the previous login even if this one can't be stored. */
export async function saveLogin({ user, digest }: SavedLogin, sessionId: string): Promise<void> {
  const device = phone();
  if (!device) return;
  await Promise.all([loginKey, sessionKey].map((key) => device.writeSavedText(key, "")));
  const newLoginId = `${environment.serverBaseUrl} ${Date.now()}${Math.random()}`;
  const secrets = { uname: user, bsha1: CConfig.BlobToHex(digest, false, ""), [loginKey]: newLoginId };
  // the id is stored last, so that an incomplete login isn't valid
  for (const [key, value] of Object.entries(secrets)) if (!(await device.writeSecret(key, value))) break;
  await device.writeSavedText(loginKey, newLoginId);
  await saveSession(sessionId);
}

/** Deleting the id makes the login invalid, even if the other steps fail. */
export async function forgetLogin(): Promise<void> {
  const device = phone();
  await device?.writeSavedText(loginKey, "");
  void device?.writeLocal("qx_islogin", "false");
  await Promise.all([saveSession(""), device?.writeSecret("uname", ""), device?.writeSecret("bsha1", "")]);
}
