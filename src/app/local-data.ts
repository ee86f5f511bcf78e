/** Small values that stay in the browser. */
import { RemoveCookieVarible, SetCookieVarible } from "./page.ts";

export function webStorage(): Storage | null {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null; // switched off
  }
}

/**
 * An empty value is stored as such, but without storage it goes to RemoveCookieVarible.
 */
export function writeInBrowser(key: string, value: string, bIsUseCookie: boolean): void {
  const storage = webStorage();
  if (storage) storage.setItem(key, value);
  else if (!bIsUseCookie) return;
  else if (value === "") RemoveCookieVarible(key);
  else SetCookieVarible(key, value);
}

/**
 * A full storage makes setItem throw. The value is then dropped, and the caller isn't told.
 */
export function SetCookie(key: string, value: string): void {
  try {
    writeInBrowser(key, value, true);
  } catch {}
}
