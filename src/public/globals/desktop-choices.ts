/** Lists of people, departments and places for the desktop client's query editors, which third-party code also uses. */
import { addPrototypeMethods } from "../../core/add-to-prototype.ts";
import { CConfig } from "../../core/config.ts";
import type { PathRow } from "../../model/named-table.ts";
import { treeChoiceEditor } from "../../model/query-editors.ts";
import { CCostCenterMgr, CSiteGeoMgr } from "../../model/small-mgrs.ts";
import { CUserMgr } from "../../model/user-mgr.ts";

/**
 * Borrows the conversion from rows to nodes that the tree editor already has: it creates an editor
 * just to take its nodes and drops the rest.
 */
function makeTreeNodes(rows: PathRow[]): unknown {
  const { m_gComboTreeNode } = treeChoiceEditor(() => rows)(0);
  return m_gComboTreeNode;
}

/**
 * Works in two steps: the short record found by number gives the id, and the id gives the full
 * user. An unknown number becomes id 0.
 */
const findUserByNumber = (userMgr: CUserMgr, number: string) =>
  userMgr.GetUserEntityById(userMgr.GetMiniUser("", number)?.nId ?? 0);

/**
 * For an unknown number the result is an empty tree, not undefined, so a caller can't tell a
 * missing user by a null check.
 */
function GetUserCConfigByNumber(userMgr: CUserMgr, number: string): CConfig {
  const tree = new CConfig();
  const user = findUserByNumber(userMgr, number);
  if (!user) return tree;
  tree.WriteDWord("", "ID", user.nId);
  tree.WriteString("", "Name", user.stName);
  tree.WriteString("", "Department", user.stDepartment);
  return tree;
}

/**
 * The fifth column of a row is the path of its parent. Countries are at the top level, so theirs
 * is empty, and every place below them is dropped.
 */
const listCountries = (siteMgr: CSiteGeoMgr): PathRow[] =>
  siteMgr.listPlaceChoices().filter(([, , , , parentPath]) => parentPath === "");

/**
 * Must run before other code calls these methods. They go onto the prototypes, so managers that
 * already exist get them too. Each function takes the manager as its first parameter, while
 * callers pass only the rest, as in `userMgr.GetUserCConfigByNumber("10015")`.
 */
export function addDesktopChoiceMethods(): void {
  addPrototypeMethods(CUserMgr.prototype, {
    GetUserInfoForCombo: (userMgr: CUserMgr) => userMgr.listUserChoices(),
    GetGroupComboInfo: (userMgr: CUserMgr) => userMgr.listDepartmentChoices(),
    GetGroupTreeData: (userMgr: CUserMgr) => makeTreeNodes(userMgr.listDepartmentChoices()),
    // only the desktop client has these two lists
    GetHighestDegree: () => [],
    GetHighestDiploma: () => [],
    GetUserEntityByNumber: findUserByNumber,
    GetUserCConfigByNumber,
  });
  addPrototypeMethods(CSiteGeoMgr.prototype, {
    GetSiteGeoComboInfo: (siteMgr: CSiteGeoMgr) => siteMgr.listSiteChoices(),
    GetSiteTreeDataForSiteSelect: (siteMgr: CSiteGeoMgr) => makeTreeNodes(siteMgr.listSiteChoices()),
    GetSiteGeoTreeData: (siteMgr: CSiteGeoMgr) => makeTreeNodes(siteMgr.listSiteChoices()),
    GetGeoComboInfo: (siteMgr: CSiteGeoMgr) => siteMgr.listPlaceChoices(),
    GetGeoTreeData: (siteMgr: CSiteGeoMgr) => makeTreeNodes(siteMgr.listPlaceChoices()),
    GetCountryComboInfo: listCountries,
    // The rows are filtered before the tree is built, so the nodes are countries without the
    // places in them.
    GetCountryTreeData: (siteMgr: CSiteGeoMgr) => makeTreeNodes(listCountries(siteMgr)),
  });
  addPrototypeMethods(CCostCenterMgr.prototype, {
    GetCostCenterInfoForSearchCombo: (costCenterMgr: CCostCenterMgr) => costCenterMgr.listCostCenterChoices(),
  });
}
