/**
 * What somebody was typing when their session ended. It waits in this tab, for the same user at the same host,
 * and is gone after logging out.
 */
import { place } from "./address.ts";

const storeKey = "keptInput";

interface Kept {
  user: number;
  host: string;
  input: Record<string, unknown>;
}

function tabStorage(): Storage | null {
  try {
    return globalThis.sessionStorage ?? null;
  } catch {
    return null; // switched off
  }
}

function read(): Kept | null {
  try {
    return JSON.parse(tabStorage()?.getItem(storeKey) ?? "null");
  } catch {
    return null;
  }
}

const host = (): string => place.serverBase || (globalThis.location?.origin ?? "");

export function keepInput(user: number, input: Record<string, unknown>): void {
  const kept: Kept = { user, host: host(), input };
  try {
    tabStorage()?.setItem(storeKey, JSON.stringify(kept));
  } catch {
    // a full store keeps nothing
  }
}

export const forgetInput = (): void => tabStorage()?.removeItem(storeKey);

/** For the login page: the user is here because the session ended. */
export const hasSessionEnded = (): boolean => read() !== null;

/** Somebody else's is thrown away. */
export function keptInput(user: number): Record<string, unknown> | null {
  const kept = read();
  if (kept?.user === user && kept.host === host()) return kept.input;
  forgetInput();
  return null;
}
