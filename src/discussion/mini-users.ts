import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";

/** id, id, shown name, alias, site, its path, department, its path, search phrase, number. */
export type MiniUserRow = (string | number)[];

/** By the manager that has them. */
const loaded = new WeakSet<object>();

/** Everybody whom one can mention or write to: asked once, and again after a failure. */
export async function loadMiniUsers(): Promise<MiniUserRow[]> {
  const users = models().GetUserMgr();
  if (!loaded.has(users)) {
    const answer = await users.RetriveMinInfoList();
    if (!answer.bOk) {
      showFailure("err.basic.user.loadcfg", answer);
      return [];
    }
    loaded.add(users);
  }
  return users.GetMiniUserInfo();
}
