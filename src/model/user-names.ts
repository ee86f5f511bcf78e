import { models } from "../app/models.ts";

/** The name of somebody whom the lists may lack: it comes from the server then, and views show it as soon as it is there. */
export function userName(id: number): string {
  const users = models().GetUserMgr();
  const name = users.GetUserNameById(id);
  if (name === "") void users.fetchName(id);
  return name;
}

export const namesOf = (ids: readonly number[]): string => ids.map(userName).join(", ");
