/** Whose page this is. What the phone has for somebody else stays hidden, even where it can't be removed. */
import { place } from "../app/address.ts";

export const reader = { now: "" };

export function beginReading(user: number): void {
  reader.now = `${user} ${place.serverBase}`;
}

/** The phone keeps a tap until the main page listens, and by then somebody else may have logged in. */
export const isReaders = (owner = reader.now): boolean => owner === reader.now;
