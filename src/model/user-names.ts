import { joinList } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { noUserId } from "./records/company.ts";

/** Returns a user's name. If the tables don't contain the user, it is loaded, and views update. */
export function userNameOf(id: number): string {
  if (id === noUserId) return String(id);
  const userMgr = models().GetUserMgr();
  const name = userMgr.GetUserNameById(id);
  if (name === "") void userMgr.fetchName(id);
  return name;
}

/** Returns a user's name; the id of somebody who has been deleted. */
export const userNameOrIdOf = (id: number): string => userNameOf(id) || String(id || "");

export const userNamesOf = (ids: readonly number[]): string => joinList(ids.map(userNameOrIdOf));
