/*
 * Manages the table of rule sets and offers it as choices, grid rows and a list of item names.
 * Loading, saving and permission checks come from `SettingTable`; the class supplies the request
 * path and two record types, a short one for rows and a full one with the rules. Grid rows
 * therefore need only the short records, while collecting the item names loads the full record of
 * each listed rule set. The aliases at the end add further names for the inherited and own
 * methods.
 */
import { gridRow, models, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig } from "#records";
import module from "../module.json";
import { CPartPayRollSosec, CPayRollSosec } from "./records.ts";

/** The table of social security rules. Each city has its own contributions. */
export class CPayRollSosecMgr extends SettingTable<CPartPayRollSosec, CPayRollSosec> {
  apiPath = "HR/PR/SoSec";
  rowClass = CPartPayRollSosec;
  recordClass = CPayRollSosec;

  /**
   * Only an explicit `false` leaves the content out; an omitted argument counts as true.
   */
  refillTable = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent !== false);
  SosecCanManage = () => this.HasPermission("#hr.pr.sosec.", BIT_MANAGE);
  listSocialSecurityRuleChoices = ({ bAddNone = false } = {}) => this.choices(bAddNone && "<None>");

  private readonly toGridRow = (row: CPartPayRollSosec) => {
    const { stName, nCity, stDesc, _stSp } = row;
    const cityName = models().getSiteAndPlaceMgr().getSiteOrPlaceName(nCity);
    return gridRow(row, [stName, nCity, stDesc, _stSp, cityName], [1, 3, 5]);
  };
  /** Returns the rule sets as rows for a grid. */
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);

  /** Passes all rules' names to the callback. The last rule set that was loaded becomes the current record. */
  async GetAllSosecItems({ fnCb }: { fnCb?(items: [string, string][]): void } = {}): Promise<void> {
    if (!fnCb) return;
    // Rule sets may share item names, so a set keeps each name once, in the order of first
    // appearance.
    const itemNames = new Set<string>();
    for (const { nId } of this.listAllRows()) {
      // The loads run one after another. A rule set that fails to load is skipped, and the
      // callback still gets the names from the others.
      const rulesResult = await this.load(nId);
      if (rulesResult.bOk) for (const name of Object.keys(rulesResult.value.iRules)) itemNames.add(name);
    }
    // Each name serves as both members of its pair, so "A" becomes ["A", "A"].
    fnCb([...itemNames].map((name) => [name, name]));
  }

  GetDefaultCust = this.loadDefaultOptions(module.name, "sosec");
}

addAliases(CPayRollSosecMgr, {
  GetSosecNameByIdRev: "loadNameAtTime",
  GetById: "load",
  GetCurSosec: "getCurrent",
  AddOrUpdate: "updateListRow",
  RemoveEntity: "removeListRow",
  RetriveSosecListRev: "loadListAtTime",
  RefreshSosecRevTbl: "refillPastList",
  GetSosecRev: "loadRevision",
  GetSosecRevLst: "listRevisions",
  GetSosecDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  Remove: "remove",
  RefreshSoSecTbl: "refillTable",
  GetComboInfo: "listSocialSecurityRuleChoices",
});
