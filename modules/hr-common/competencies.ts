import { gridRow, lpk, lpkList, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, CConfig, dword, type Id, SortTable } from "#records";
import module from "./module.json";
import { CCmpMdl, type CompetencyLevel, CPartCmpMdl } from "./records.ts";

type NameAndNumber = Pick<CPartCmpMdl, "stName" | "stNum">;

export class CHRCMNCmPmDlMgr extends SettingTable<CPartCmpMdl, CCmpMdl> {
  apiPath = "HR/CmpMdl";
  rowClass = CPartCmpMdl;
  recordClass = CCmpMdl;
  /** Records by id. The rows of the list have no levels. */
  private readonly competenciesWithLevels = new Map<number, CCmpMdl>();

  override name({ stName, stNum }: NameAndNumber): string {
    return `${stName} [${stNum}]`;
  }

  protected override onRefill(): void {
    this.competenciesWithLevels.clear();
  }

  GetTypeById = (id: Id, bRev?: boolean) => this.findRow(id, bRev)?.nType ?? null;
  /** Returns the competency's definition. */
  GetDefById = (id: Id, bRev?: boolean) => this.findRow(id, bRev)?.stDef ?? "";
  titleOfCompetencyType = (type: number) => lpk("hr_cmn.ecmp.list.type", null, type);
  GetCmpMdlType = () => lpkList("hr_cmn.ecmp.list.type", 3);
  listCompetencyChoices = () =>
    this.listAllRows().map(({ nId, stNum, stName, stSp }) => [nId, `${stNum} - ${stName}`, stSp]);
  HrcmnCmpMdlCanManage = () => this.HasPermission("#hr.compmdl.", BIT_MANAGE);

  /** Returns the competencies of one type as choices. */
  GetCmPmDlInfoByType(type: number | string) {
    const matchingRows = this.listAllRows().filter(({ nType }) => nType === Number(type));
    const choices = matchingRows.map((row) => [row.nId, this.nameOf(row.nId), row.stSp]);
    SortTable(choices, [{ col: 1 }]);
    return choices;
  }

  private findRow(id: Id, bRev = false): CPartCmpMdl | undefined {
    return this.listAllRows(bRev).find(({ nId }) => nId === Number(id));
  }

  // ---- levels ----

  private readonly loadCompetency = this.defineRequest(
    "POST Get",
    dword("ID"),
    (response, id) => new CCmpMdl(id, response),
  );

  /** Loads a competency's levels, then calls `fnDone`. If the request fails, there are no levels. */
  async AddCmpToCache(id: Id, fnDone?: () => void): Promise<void> {
    if (!this.competenciesWithLevels.has(Number(id))) {
      const result = await this.loadCompetency(Number(id));
      this.competenciesWithLevels.set(Number(id), result.bOk ? result.value : this.makePlaceholder(id));
    }
    fnDone?.();
  }

  /** Returns the competency with its levels. Returns a placeholder if `AddCmpToCache` hasn't loaded it. */
  GetCachedCmpById(id: Id): CCmpMdl {
    const record = this.competenciesWithLevels.get(Number(id)) ?? this.makePlaceholder(id);
    this.competenciesWithLevels.set(Number(id), record);
    return record;
  }

  private makePlaceholder(id: Id): CCmpMdl {
    return Object.assign(new CCmpMdl(id, new CConfig()), { stName: lpk("<Invalid>") });
  }

  private levelsOf(id: Id): CompetencyLevel[] {
    return Number(id) ? this.GetCachedCmpById(id).gLvList.filter(Boolean) : [];
  }

  /** Returns the levels of a competency as choices. `AddCmpToCache` must have loaded them. */
  GetCmpMdlLvById = (id: Id) => this.levelsOf(id).map(([level]) => [level, lpk("hr_cmn.ejob.Lv. {N}", { N: level })]);
  GetDescByIdAndLv = (id: Id, level: Id) => this.levelsOf(id).find(([one]) => one === Number(level))?.[1] ?? "";

  // ---- grids and the editor ----

  private readonly makeGridRow = (row: CPartCmpMdl) => {
    const { nType, stName, stDef, stSp, stNum } = row;
    return gridRow(row, [nType, stName, stDef, stSp, stNum, this.titleOfCompetencyType(nType)], [2, 3, 5, 6]);
  };
  /** Returns the competencies as rows for a grid. */
  GetCmpMdlInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.makeGridRow, bIncDeprecated, bRev);
  GetSelCurCmpMdlDetailInfoForGrd = () => this.makeGridRow(this.getCurrent());

  GetDefaultCmpMdlCust = this.loadDefaultOptions(module.name, "cmp");

  /** Copies the current competency into its row, and keeps its levels. */
  AddOrUpdateCmpMdlInfo(): void {
    this.updateListRow();
    this.competenciesWithLevels.set(this.getCurrent().nId, this.getCurrent());
  }

  /** Removes the competency from the list, not from the server. */
  RemoveCConfigById(id: Id): void {
    this.removeListRow(id);
    this.competenciesWithLevels.delete(Number(id));
  }

  override titleOfCurrentRecord(): string {
    const name = this.name(this.getCurrent());
    return this.getCurrent().bIsDeprecated ? `${name} - ${super.titleOfCurrentRecord()}` : name;
  }

  GetCurSelCmpMdlInfo() {
    const { nType, stNum, stName, stDef, gLvList } = this.getCurrent();
    return { Type: nType, Num: stNum, Name: stName, Def: stDef, gLvData: gLvList };
  }
  GetPartyEntityById = (id: Id) => this.GetEntityById(id);
  RefreshCmpMdlTbl = (tree: CConfig) => this.refill(tree);
  SetCmpMdlPermInfo = this.SetPermInfo;
}

addAliases(CHRCMNCmPmDlMgr, {
  GetCmpMdlNameByIdRev: "loadNameAtTime",
  GetCmpMdlById: "load",
  GetCurCmpMdl: "getCurrent",
  AddCmpMdl: "add",
  ResetCmpMdl: "save",
  RevmoeById: "remove",
  RefreshCmPmDlRevTbl: "refillPastList",
  RetriveCmpMdlListRev: "loadListAtTime",
  GetCmpMdlRev: "loadRevision",
  GetCmPmDlRevLst: "listRevisions",
  GetCmpMdlDiffBrief: "loadChangeSummary",
  GetCmpMdlTypeById: "titleOfCompetencyType",
  GetCmpMdlLvInfoForCombo: "listCompetencyChoices",
});
