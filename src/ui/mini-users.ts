import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";

/** [id, id, shown name, alias, site, site path, department, department path, search phrase, number] */
export type MiniUserRow = (string | number)[];

/** User managers whose list is complete. */
const loaded = new WeakSet<object>();

/** Loads all people to whom the user can write, once per page. Returns false after a failure; the next call tries again. */
export async function loadPeople(): Promise<boolean> {
  const users = models().GetUserMgr();
  if (loaded.has(users)) return true;
  const response = await users.RetriveMinInfoList(null, null, { bShowLoadMask: false });
  if (response.bOk) loaded.add(users);
  else showFailure("err.basic.user.loadcfg", response);
  return response.bOk;
}

export const loadMiniUsers = async (): Promise<MiniUserRow[]> =>
  (await loadPeople()) ? models().GetUserMgr().GetMiniUserInfo() : [];
