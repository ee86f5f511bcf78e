import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";

/** [id, id, shown name, alias, site, site path, department, department path, search phrase, number] */
export type UserSummaryRow = (string | number)[];

/** User managers whose list is complete. */
const userMgrsWithAllPeople = new WeakSet<object>();

/** Loads all people to whom the user can write, once per page. Returns false after a failure; the next call tries again. */
export async function loadAllPeople(): Promise<boolean> {
  const userMgr = models().GetUserMgr();
  if (userMgrsWithAllPeople.has(userMgr)) return true;
  const response = await userMgr.loadUserList(null, null, { bShowLoadMask: false });
  if (response.bOk) userMgrsWithAllPeople.add(userMgr);
  else showFailure("err.basic.user.loadcfg", response);
  return response.bOk;
}

export const loadUserSummaryRows = async (): Promise<UserSummaryRow[]> =>
  (await loadAllPeople()) ? models().GetUserMgr().listUserRows() : [];
