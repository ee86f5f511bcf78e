/** Small values on this device: in the phone app's store, or in the browser's localStorage. */
import { RemoveCookieVarible, RetriveCookieVarible, SetCookieVarible } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";

/** Keys of the two parts of a saved login. They may only be in the phone's protected store. */
export const savedLoginKeys = ["uname", "bsha1"];

function findWebStorage(): Storage | null {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null; // the user has switched it off
  }
}

function writeToBrowserStorage(key: string, value: string, bIsUseCookie: boolean): void {
  const storage = findWebStorage();
  if (storage) storage.setItem(key, value);
  else if (!bIsUseCookie) return;
  else if (value === "") RemoveCookieVarible(key);
  else SetCookieVarible(key, value);
}

const readCookie = (key: string): string => decodeURIComponent(RetriveCookieVarible(key));

/** Reads a cookie only if there is no localStorage, because the page may also have cookies of other programs. */
function readFromBrowserStorage(key: string): string {
  const storage = findWebStorage();
  return storage ? (storage.getItem(key) ?? "") : readCookie(key);
}

export async function SaveLocalData(options: {
  stKey: string;
  mixValue: string | number | boolean;
  fnCb?: () => void;
  bIsUseCookie?: boolean;
}): Promise<void> {
  const { stKey, mixValue, fnCb, bIsUseCookie = true } = options;
  if (stKey === "") return;
  const device = phone();
  const isSecret = savedLoginKeys.includes(stKey);
  // if it fails, the previous value stays
  try {
    if (device) await device[isSecret ? "writeSecret" : "writeLocal"](stKey, String(mixValue));
    else if (!isSecret) writeToBrowserStorage(stKey, String(mixValue), bIsUseCookie);
  } catch {}
  fnCb?.();
}

/** Returns "" for a missing key. Only in the phone app the callback also gets whether the key exists. */
export async function ReadLocalData(options: {
  stKey: string;
  fnCb?: (value: string, bExists?: boolean) => void;
}): Promise<string> {
  const device = phone();
  let value: string | null = null;
  try {
    if (!device) value = readFromBrowserStorage(options.stKey);
    else if (savedLoginKeys.includes(options.stKey)) value = (await device.readSecret(options.stKey)) || null;
    else value = await device.readLocal(options.stKey);
  } catch {}
  options.fnCb?.(value ?? "", device ? value !== null : undefined);
  return value ?? "";
}

export function SetCookie(key: string, value: string): void {
  try {
    writeToBrowserStorage(key, value, true);
  } catch {}
}

export function GetCookie(key: string): string {
  try {
    return findWebStorage()?.getItem(key) || readCookie(key);
  } catch {
    return "";
  }
}
