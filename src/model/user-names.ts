import { shallowReactive } from "vue";
import { models } from "../app/models.ts";

const found = shallowReactive(new Map<number, string>());
/** When somebody's name was asked for last: a lost answer is no name for ever. */
const asked = new Map<number, number>();
const patience = 60_000;

/** The name of somebody whom the lists may lack: it comes from the server then, and views show it as soon as it is there. */
export function userName(id: number): string {
  const users = models().GetUserMgr();
  const name = users.GetUserNameById(id) || found.get(id);
  if (name === undefined && Date.now() - (asked.get(id) ?? 0) > patience) {
    asked.set(id, Date.now());
    void users.fetchName(id).then((answer) => answer && found.set(id, answer));
  }
  return name ?? "";
}

export const namesOf = (ids: readonly number[]): string => ids.map(userName).join(", ");
