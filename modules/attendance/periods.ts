import { gridRow, lpk, markFormer, models, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, FormatColumnQTip, type Id } from "#records";
import module from "./module.json";
import { CAmPrd, CPartAmPrd } from "./records.ts";

/** The periods for which the server keeps vacation balances. */
export class CAmPrdMgr extends SettingTable<CPartAmPrd, CAmPrd> {
  path = "HR/AM/VA/Period";
  row = CPartAmPrd;
  record = CAmPrd;

  RefreshAmPrdTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent); // fills the list
  GetComboInfo = (bNoAny?: boolean) => this.choices(bNoAny === true ? undefined : "<Any>"); // the periods as choices
  GetPrdState = (nState: number) => lpk("hr_am.set.vaprd.status_list", null, nState); // text of a period's state
  PrdCanManage = () => this.HasPermission("#hr.am.period.", BIT_MANAGE); // may the user manage periods?

  GetDetailInfoById(id: Id) {
    const row = this.GetEntityById(id);
    if (!row) return [];
    return [row.nId, markFormer(row.stName, row.bIsDeprecated), row.stBegin, row.stEnd, row._stState, row.stSp];
  }

  private readonly toGridRow = (row: CPartAmPrd) => {
    const { stName, stBegin, stEnd, _stState, stSp, stScope } = row;
    const cells = [stName, stBegin, stEnd, _stState, stSp, this.GetPrdState(_stState), stScope, formatScope(stScope)];
    return gridRow(row, cells, [1, 2, 3, 6]);
  };
  GetAmPrdInfo = (bWithRetired?: boolean, bRevision?: boolean) =>
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision); // the periods as grid rows

  GetPrdById = this.load; // loads a period and makes it current
  GetCurPrd = (bNew?: boolean) => this.getCurrent(bNew); // the current period
  GetDefaultPrdCust = this.loadDefaultOptions(module.name, "va_prd");
  AddPrd = this.add; // sends the current period as a new one
  ResetPrd = this.save; // saves the current period
  AddOrUpdatePrd = () => this.updateListRow(); // copies the current period into the list
  RevmoePrd = this.remove; // deletes a period on the server
  RemovePrdEntity = (id: Id) => this.removeListRow(id); // removes a period from the list
  RetrivePrdListRev = this.loadListAtTime;
  RefreshPrdRevTbl = (tree: CConfig) => this.refillPastList(tree);
  GetPrdRev = this.loadRevision;
  GetPrdRevLst = this.listRevisions;
  GetPrdDiffBrief = this.loadChangeSummary;
}

function formatScope(scope: string): string {
  if (scope === "D,") return lpk("<Any>");
  const [code, id = ""] = scope.split(",");
  const scopeTypes = [
    { code: "D", name: () => models().GetUserMgr().GetGroupNameById(id) },
    { code: "G", name: () => models().GetSiteGeoMgr().GetCityNameById(Number(id)) },
  ];
  const scopeTypeIndex = scopeTypes.findIndex((one) => one.code === code);
  if (scopeTypeIndex < 0) return "";
  return FormatColumnQTip(
    `${lpk("hr_am.evaprd.scope_type_list", null, scopeTypeIndex)} - ${scopeTypes[scopeTypeIndex]!.name()}`,
  );
}
