/** Identifies the user and the host, so that files and notifications of other users stay hidden. */
import { environment } from "../app/address.ts";

export const currentUser = { key: "" };

export function setCurrentUser(id: number): void {
  currentUser.key = `${id} ${environment.serverBaseUrl}`;
}

/** Needed when a notification is tapped, because another user may have logged in since it was shown. */
export const isOwnedByCurrentUser = (ownerKey = currentUser.key): boolean => ownerKey === currentUser.key;
