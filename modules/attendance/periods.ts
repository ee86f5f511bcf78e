import { gridRow, lpk, markFormer, models, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, FormatColumnQTip, type Id } from "#records";
import module from "./module.json";
import { CAmPrd, CPartAmPrd } from "./records.ts";

/** The periods for which the server keeps vacation balances. */
export class CAmPrdMgr extends SettingTable<CPartAmPrd, CAmPrd> {
  path = "HR/AM/VA/Period";
  row = CPartAmPrd;
  record = CAmPrd;

  RefreshAmPrdTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent);
  GetComboInfo = (bNoAny?: boolean) => this.choices(bNoAny === true ? undefined : "<Any>");
  GetPrdState = (nState: number) => lpk("hr_am.set.vaprd.status_list", null, nState);
  PrdCanManage = () => this.HasPermission("#hr.am.period.", BIT_MANAGE);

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
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision);

  GetPrdById = this.load;
  GetCurPrd = (bNew?: boolean) => this.getCurrent(bNew);
  GetDefaultPrdCust = this.loadDefaultOptions(module.name, "va_prd");
  AddPrd = this.add;
  ResetPrd = this.save;
  AddOrUpdatePrd = () => this.updateListRow();
  RevmoePrd = this.remove;
  RemovePrdEntity = (id: Id) => this.removeListRow(id);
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
