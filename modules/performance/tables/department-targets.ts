import { gridRow, lpk, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartDptPeTarget } from "./list-rows.ts";
import { CDptPeTarget } from "./setting-records.ts";

/** Targets by which departments are evaluated. Each target has a category. */
export class CDptPeTargetMgr extends SettingTable<CPartDptPeTarget, CDptPeTarget> {
  apiPath = "HR/PE/DptTarget";
  rowClass = CPartDptPeTarget;
  recordClass = CDptPeTarget;

  override name({ stTarget }: Pick<CPartDptPeTarget, "stTarget">): string {
    return stTarget;
  }

  /** Rows by category, deprecated ones included. Numeric categories come first, because object keys are sorted so. */
  get m_tblType(): Record<string, CPartDptPeTarget[]> {
    const rowsByCategory = Object.create(null) as Record<string, CPartDptPeTarget[]>;
    for (const row of this.listAllRows())
      rowsByCategory[row.stCategory] = [...(rowsByCategory[row.stCategory] ?? []), row];
    return rowsByCategory;
  }
  /** Returns the categories as rows for a grid. */
  GetType = () => Object.keys(this.m_tblType).map((category) => [category]);
  /** Returns the categories as choices. */
  GetDptTargetType = () => Object.keys(this.m_tblType).map((category) => [category, category, ""]);

  /** Has no effect, because `m_tblType` is always current. */
  RefreshType(): void {}

  GetTitleById = (id: Id) => this.nameOf(id, ({ stCategory, nId }) => `${stCategory} [${nId}]`);
  GetComboInfo = (bWithAny?: boolean) => this.choices(bWithAny ? "<Any>" : undefined);
  DptPeTargetCanManage = () => this.HasPermission("#hr.pe.dpttarget.", BIT_MANAGE);

  private readonly toGridRow = (row: CPartDptPeTarget) => {
    const { stCategory, stTarget, nSignificance, stSp } = row;
    const significanceTitle = lpk("hr_pe.qualrev.weight_list", null, nSignificance - 1);
    return gridRow(row, [stCategory, stTarget, nSignificance, stSp, significanceTitle], [1, 2, 5]);
  };
  /** Returns the targets as rows for a grid. */
  GetDptPeTargetInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);

  GetDefaultDptPeTargetCust = this.loadDefaultOptions(module.name, "dpt_target");
  GetTargetById = (id: Id) => this.nameOf(id);
  GetPartEntityById = (id: Id) => this.GetEntityById(id);
  RefreshDptPeTargetTbl = (tree: CConfig) => this.refill(tree);
  SetDptPeTargetPermInfo = this.SetPermInfo;
}

addAliases(CDptPeTargetMgr, {
  GetDptPeTargetNameByIdRev: "loadNameAtTime",
  AddOrUpdatePartByCurRecord: "updateListRow",
  RemoveDptPeTargetEntity: "removeListRow",
  GetDptPeTargetById: "load",
  GetCurDptPeTarget: "getCurrent",
  AddDptPeTarget: "add",
  ResetDptPeTarget: "save",
  RevmoeDptPeTarget: "remove",
  RefreshDptPeTargetRevTbl: "refillPastList",
  RetriveDptPeTargetListRev: "loadListAtTime",
  GetDptPeTargetRev: "loadRevision",
  GetDptPeTargetRevLst: "listRevisions",
  GetDptPeTargetDiffBrief: "loadChangeSummary",
});
