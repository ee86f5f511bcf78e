/** What the phone keeps of a login, so that its user needn't type it again: the digest, and the session. */
import { place } from "../app/address.ts";
import { phone } from "../app/phone.ts";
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

/** The saved login belongs to the host that it was typed for: no other host may ever see a proof made with it. */
export const isSavedForThisHost = async (): Promise<boolean> =>
  (await phone()?.readSecret("host")) === place.serverBase;

export async function readSavedLogin(): Promise<SavedLogin | null> {
  const device = phone();
  if (!device || !(await isSavedForThisHost())) return null;
  const [user, digest] = [await device.readSecret("uname"), decode(await device.readSecret("bsha1"))];
  return user !== "" && digest !== "" ? { user, digest } : null;
}

export async function saveLogin({ user, digest }: SavedLogin): Promise<void> {
  const device = phone();
  // broken off half-way, it belongs to no host
  await device?.writeSecret("host", "");
  await device?.writeSecret("uname", user);
  await device?.writeSecret("bsha1", encode(digest));
  await device?.writeSecret("host", place.serverBase);
}

export async function clearSavedLogin(): Promise<void> {
  await phone()?.writeSecret("uname", "");
  await phone()?.writeSecret("bsha1", "");
}

/** The session that was saved with a login to this host; "" when there is none. */
export async function savedSession(): Promise<string> {
  const device = phone();
  if (!device || (await device.readLocal("session_host")) !== place.serverBase) return "";
  return (await device.readLocal(sessionCookie)) ?? "";
}

export async function saveSession(id: string): Promise<void> {
  const device = phone();
  await device?.writeLocal("session_host", "");
  await device?.writeLocal(sessionCookie, id);
  await device?.writeLocal("session_host", place.serverBase);
}
