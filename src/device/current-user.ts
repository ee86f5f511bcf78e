/** Who is logged in, and where. What the phone has for somebody else stays hidden, even where it can't be removed. */
import { environment } from "../app/address.ts";

export const currentUser = { key: "" };

export function setCurrentUser(id: number): void {
  currentUser.key = `${id} ${environment.serverBase}`;
}

/** The phone keeps a tap until the main page listens, and by then somebody else may have logged in. */
export const isCurrentUsers = (owner = currentUser.key): boolean => owner === currentUser.key;
