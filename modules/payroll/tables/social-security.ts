import { gridRow, models, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartPayRollSosec, CPayRollSosec } from "./records.ts";

/** The table of social security rules. Each city has its own contributions. */
export class CPayRollSosecMgr extends SettingTable<CPartPayRollSosec, CPayRollSosec> {
  path = "HR/PR/SoSec";
  row = CPartPayRollSosec;
  record = CPayRollSosec;

  RefreshSoSecTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent !== false);
  SosecCanManage = () => this.HasPermission("#hr.pr.sosec.", BIT_MANAGE); // may the user manage rules?
  GetComboInfo = ({ bAddNone = false } = {}) => this.choices(bAddNone && "<None>");

  private readonly toGridRow = (row: CPartPayRollSosec) => {
    const { stName, nCity, stDesc, _stSp } = row;
    const cityName = models().GetSiteGeoMgr().GetCityNameById(nCity);
    return gridRow(row, [stName, nCity, stDesc, _stSp, cityName], [1, 3, 5]);
  };
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);

  async GetAllSosecItems({ fnCb }: { fnCb?(items: [string, string][]): void } = {}): Promise<void> {
    // passes all rules' names to the callback; the last rule set that was loaded becomes the current record
    if (!fnCb) return;
    const itemNames = new Set<string>();
    for (const { nId } of this.listAllRows()) {
      const rulesResult = await this.load(nId);
      if (rulesResult.bOk) for (const name of Object.keys(rulesResult.value.iRules)) itemNames.add(name);
    }
    fnCb([...itemNames].map((name) => [name, name]));
  }

  GetById = this.load;
  GetCurSosec = (bNew?: boolean) => this.getCurrent(bNew); // the selected rules
  Add = this.add; // creates the selected record on the server
  Reset = this.save; // saves the selected record
  AddOrUpdate = () => this.updateListRow(); // copies the selected record into its row
  Remove = this.remove;
  RemoveEntity = (id: Id) => this.removeListRow(id);
  GetDefaultCust = this.loadDefaultOptions(module.name, "sosec");
  RetriveSosecListRev = this.loadListAtTime;
  RefreshSosecRevTbl = (tree: CConfig) => this.refillPastList(tree);
  GetSosecRev = this.loadRevision;
  GetSosecRevLst = this.listRevisions;
  GetSosecDiffBrief = this.loadChangeSummary;
  GetSosecNameByIdRev = this.loadNameAtTime;
}
