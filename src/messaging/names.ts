import { shallowReactive } from "vue";
import { models } from "../app/models.ts";

const found = shallowReactive(new Map<number, string>());
const asked = new Set<number>();

/** The name of somebody whom the lists may lack: it comes from the server then, and views show it as soon as it is there. */
export function userName(id: number): string {
  const users = models().GetUserMgr();
  const name = users.GetUserNameById(id) || found.get(id);
  if (name === undefined && !asked.has(id)) {
    asked.add(id);
    void users.fetchName(id).then((answer) => found.set(id, answer));
  }
  return name ?? "";
}

export const namesOf = (ids: readonly number[]): string => ids.map(userName).join(", ");
