import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { PeopleSearch } from "../discussion/people-search.ts";
import type { PickRow } from "../ui/multi-content-select.ts";

export const contactSearch = (chosen: (user: number) => void): PeopleSearch =>
  new PeopleSearch({ placeHolder: lpk("im.Search Contact"), chosen });

/** What was typed may be somebody's number. */
function numbered(number: string): PickRow[] {
  const user = number === "" ? undefined : models().GetUserMgr().GetMiniUser(null, number);
  if (!user) return [];
  const { nId, stName, stNumber, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp } = user;
  return [[nId, nId, `${stName} [${stNumber}]`, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp]];
}

export const auditSearch = (chosen: (user: number) => void): PeopleSearch =>
  new PeopleSearch({ placeHolder: lpk("Search the User you want to Audit"), chosen, otherwise: numbered });
