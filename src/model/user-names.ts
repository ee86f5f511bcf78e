import { models } from "../app/models.ts";

/** Returns a user's name. If the tables don't contain the user, it is loaded, and views update. */
export function userName(id: number): string {
  const users = models().GetUserMgr();
  const name = users.GetUserNameById(id);
  if (name === "") void users.fetchName(id);
  return name;
}

export const namesOf = (ids: readonly number[]): string => ids.map(userName).join(", ");
