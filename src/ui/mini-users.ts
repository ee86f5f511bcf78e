import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";

/** id, id, shown name, alias, site, its path, department, its path, search phrase, number. */
export type MiniUserRow = (string | number)[];

/** By the manager that has them. */
const loaded = new WeakSet<object>();

/** Everybody whom one can mention or write to is read anew once, and again after a failure. */
export async function readPeople(): Promise<boolean> {
  const users = models().GetUserMgr();
  if (loaded.has(users)) return true;
  const answer = await users.RetriveMinInfoList(null, null, { bShowLoadMask: false });
  if (answer.bOk) loaded.add(users);
  else showFailure("err.basic.user.loadcfg", answer);
  return answer.bOk;
}

export const loadMiniUsers = async (): Promise<MiniUserRow[]> =>
  (await readPeople()) ? models().GetUserMgr().GetMiniUserInfo() : [];
