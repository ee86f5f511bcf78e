/** Cookies, the type of device, and the client's own files. */
import { CLangPack } from "../core/lang-pack.ts";
import { clientLanguageOf } from "../core/languages.ts";
import { ParseJson } from "../core/text.ts";
import { clientFileUrl, environment } from "./address.ts";
import { makeCacheableUrl, makeLanguagePackPath } from "./build-files.ts";
import { GetLocale, SetLocale } from "./locale.ts";
import { fetchClientFile } from "./network.ts";
import { isValidFileReply } from "./reply.ts";

export function readCookie(cookies: string, name: string): string {
  if (name === "") return "";
  const cookieStart = `${name}=`;
  const cookie = cookies.split(";").find((part) => part.trimStart().startsWith(cookieStart));
  return cookie?.trimStart().slice(cookieStart.length) ?? "";
}

export const RetriveCookieVarible = (name: string): string => readCookie(document.cookie, name);

export function SetCookieVarible(name: string, value: string, days = 0, path = "/", domain = "", secure = false): void {
  if (name === "" || value === "") return;
  const expires = days > 0 ? `; expires=${new Date(Date.now() + days * 86400000).toUTCString()}` : "";
  const attributes = `${domain && `; domain=${domain}`}; path=${path || "/"}${secure ? "; secure" : ""}`;
  // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is missing in older web views
  document.cookie = `${name}=${encodeURIComponent(value)}${expires}${attributes}`;
}

export function RemoveCookieVarible(name: string, path = "/", domain = ""): void {
  if (name === "") return;
  const expiresAttribute = "expires=Thu, 01 Jan 1970 00:00:00 GMT";
  // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is missing in older web views
  document.cookie = `${name}=; ${expiresAttribute}${domain && `; domain=${domain}`}; path=${path || "/"}`;
}

let deviceTypeBits: number | undefined;

/** Returns the type of device as a number: bit 65536 marks iOS, bit 131072 Android. */
function getDeviceTypeBits(): number {
  if (deviceTypeBits === undefined) {
    const { platform = "", userAgent = "" } = globalThis.navigator ?? {};
    const appleDeviceIndex = ["iPad", "iPhone", "iPod"].findIndex((name) => platform.includes(name));
    deviceTypeBits =
      appleDeviceIndex >= 0 ? 0x10000 | (1 << appleDeviceIndex) : userAgent.includes("Android") ? 0x20000 : 0;
  }
  return deviceTypeBits;
}

export const IsMobileRuntime = (): boolean => getDeviceTypeBits() !== 0;
export const IsOnIos = (): boolean => (getDeviceTypeBits() & 0x10000) !== 0;
export const IsIpadDevice = (): boolean => getDeviceTypeBits() === 0x10001;
export const IsOnAndroid = (): boolean => (getDeviceTypeBits() & 0x20000) !== 0;

/**
 * Returns the content of one of the client's own files. Rejects if it can't be loaded: the error's cause is the status.
 */
export async function fetchClientText(address: string): Promise<string> {
  const reply = await fetchClientFile(address);
  if (!isValidFileReply(reply)) throw new Error(`Unable to load ${address}: ${reply.status}`, { cause: reply.status });
  return reply.text;
}

/** True if `fetchClientText` has failed because the server doesn't have the file. */
export const isNotFound = (error: unknown): boolean => (error as Error | undefined)?.cause === 404;

/** Like `fetchClientText`, for a path. */
export const loadClientFile = (path: string): Promise<string> => fetchClientText(clientFileUrl(makeCacheableUrl(path)));

export async function loadLanguagePack(address: string): Promise<CLangPack> {
  return new CLangPack(ParseJson(await fetchClientText(address)) as Record<string, unknown>);
}

/** Loads the texts of a page. If there are none in the current language, sets the page's language to the nearest one. */
export async function loadPageTexts(page: "login" | "main"): Promise<CLangPack> {
  const loadForLocale = (locale: string) => loadLanguagePack(clientFileUrl(makeLanguagePackPath(page, locale)));
  const [locale, nearestLocale] = [GetLocale(), clientLanguageOf(GetLocale())];
  try {
    return await loadForLocale(locale);
  } catch (error) {
    const isPackMissing = environment.isNative || isNotFound(error);
    if (nearestLocale === locale || !isPackMissing) throw error;
    const pack = await loadForLocale(nearestLocale);
    SetLocale(nearestLocale);
    return pack;
  }
}
