/**
 * What somebody was typing when their page ended. It waits in this tab, for the same user at the same host, whoever else
 * logs in meanwhile, and is gone after logging out.
 */
import { place } from "./address.ts";

const storeKey = "keptInput";
const endKey = "sessionEnded";

function tabStorage(): Storage | null {
  try {
    return globalThis.sessionStorage ?? null;
  } catch {
    return null; // switched off
  }
}

function write(key: string, value: string | null): void {
  try {
    if (value === null) tabStorage()?.removeItem(key);
    else tabStorage()?.setItem(key, value);
  } catch {
    // a full store keeps nothing
  }
}

const ownerOf = (user: number): string => `${user} ${place.serverBase || (globalThis.location?.origin ?? "")}`;

function readAll(): Record<string, unknown> {
  try {
    return JSON.parse(tabStorage()?.getItem(storeKey) ?? "{}");
  } catch {
    return {};
  }
}

let hasLoggedOut = false;

/** null when there is nothing. */
export function keepInput(user: number, input: unknown): void {
  if (hasLoggedOut) return;
  const { [ownerOf(user)]: _, ...others } = readAll();
  const all = input === null ? others : { ...others, [ownerOf(user)]: input };
  write(storeKey, Object.keys(all).length > 0 ? JSON.stringify(all) : null);
}

export const keptInput = (user: number): unknown => readAll()[ownerOf(user)] ?? null;

/** From here on this page keeps nothing more. */
export function logOutOfInput(user: number): void {
  keepInput(user, null);
  hasLoggedOut = true;
}

// ---- for the login page: why the user is there ----

export const noteSessionEnd = (): void => write(endKey, hasLoggedOut ? null : "true");
export const forgetSessionEnd = (): void => write(endKey, null);
export const hasSessionEnded = (): boolean => tabStorage()?.getItem(endKey) === "true";
