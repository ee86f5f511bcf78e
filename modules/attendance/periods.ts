/*
 * Serves the vacation periods to the client: the inherited SettingTable holds the rows, and the
 * class here turns them into cells for grids and detail views. For a grid, a row passes through
 * toGridRow, which adds readable texts for the state and the scope beside the raw values. Once the
 * class is defined, addAliases gives its members a second set of names by string, so a renamed
 * member must be changed there too.
 */
import { gridRow, lpk, markFormer, models, SettingTable } from "#client";
import { addAliases, addTooltip, BIT_MANAGE, type Id } from "#records";
import module from "./module.json";
import { CAmPrd, CPartAmPrd } from "./records.ts";

/** The periods for which the server keeps vacation balances. */
export class CAmPrdMgr extends SettingTable<CPartAmPrd, CAmPrd> {
  apiPath = "HR/AM/VA/Period";
  rowClass = CPartAmPrd;
  recordClass = CAmPrd;

  GetComboInfo = (bNoAny?: boolean) => this.choices(bNoAny === true ? undefined : "<Any>");
  getPeriodStateText = (nState: number) => lpk("hr_am.set.vaprd.status_list", null, nState);
  PrdCanManage = () => this.HasPermission("#hr.am.period.", BIT_MANAGE);

  /** Returns the period's values as one row of cells. */
  GetDetailInfoById(id: Id) {
    const row = this.GetEntityById(id);
    if (!row) return [];
    return [row.nId, markFormer(row.stName, row.bIsDeprecated), row.stBegin, row.stEnd, row._stState, row.stSp];
  }

  private readonly toGridRow = (row: CPartAmPrd) => {
    const { stName, stBegin, stEnd, _stState, stSp, stScope } = row;
    const cells = [
      stName,
      stBegin,
      stEnd,
      _stState,
      stSp,
      this.getPeriodStateText(_stState),
      stScope,
      formatScope(stScope),
    ];
    // The numbers are positions in cells: begin, end, raw state and raw scope. A cell added before
    // them shifts these positions, so both lists change together.
    return gridRow(row, cells, [1, 2, 3, 6]);
  };
  /** Returns the periods as rows for a grid. */
  GetAmPrdInfo = (bWithRetired?: boolean, bRevision?: boolean) =>
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision);

  GetDefaultPrdCust = this.loadDefaultOptions(module.name, "va_prd");
}

addAliases(CAmPrdMgr, {
  GetPrdById: "load",
  GetCurPrd: "getCurrent",
  AddPrd: "add",
  ResetPrd: "save",
  AddOrUpdatePrd: "updateListRow",
  RevmoePrd: "remove",
  RemovePrdEntity: "removeListRow",
  RetrivePrdListRev: "loadListAtTime",
  RefreshPrdRevTbl: "refillPastList",
  GetPrdRev: "loadRevision",
  GetPrdRevLst: "listRevisions",
  GetPrdDiffBrief: "loadChangeSummary",
  RefreshAmPrdTbl: "refill",
  GetPrdState: "getPeriodStateText",
});

function formatScope(scope: string): string {
  if (scope === "D,") return lpk("<Any>");
  const [code, id = ""] = scope.split(",");
  const scopeTypes = [
    { code: "D", name: () => models().GetUserMgr().GetGroupNameById(id) },
    { code: "G", name: () => models().getSiteAndPlaceMgr().getSiteOrPlaceName(Number(id)) },
  ];
  // The position found serves twice, for the text of the scope type and for the name lookup, so
  // the order of scopeTypes must match the text list. "D,7" gives position 0 and the name of group
  // 7; an unknown code gives an empty text.
  const scopeTypeIndex = scopeTypes.findIndex((one) => one.code === code);
  if (scopeTypeIndex < 0) return "";
  return addTooltip(
    `${lpk("hr_am.evaprd.scope_type_list", null, scopeTypeIndex)} - ${scopeTypes[scopeTypeIndex]!.name()}`,
  );
}
