import { gridRow, lpk, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartDptPeTarget } from "./list-rows.ts";
import { CDptPeTarget } from "./setting-records.ts";

/** Targets by which departments are evaluated. Each target has a category. */
export class CDptPeTargetMgr extends SettingTable<CPartDptPeTarget, CDptPeTarget> {
  path = "HR/PE/DptTarget";
  row = CPartDptPeTarget;
  record = CDptPeTarget;
  private rowsByCategory: Record<string, CPartDptPeTarget[]> | null = null;

  override name({ stTarget }: Pick<CPartDptPeTarget, "stTarget">): string {
    return stTarget;
  }

  /** Rows by category, deprecated ones included. Numeric categories come first, because object keys are sorted so. */
  get m_tblType(): Record<string, CPartDptPeTarget[]> {
    if (!this.rowsByCategory) {
      const newRowsByCategory = Object.create(null) as Record<string, CPartDptPeTarget[]>;
      for (const row of this.listAllRows())
        newRowsByCategory[row.stCategory] = [...(newRowsByCategory[row.stCategory] ?? []), row];
      this.rowsByCategory = newRowsByCategory;
    }
    return this.rowsByCategory;
  }
  RefreshType = () => {
    // `m_tblType` is computed again when it is next read
    this.rowsByCategory = null;
  };
  GetType = () => Object.keys(this.m_tblType).map((category) => [category]); // the categories
  GetDptTargetType = () => Object.keys(this.m_tblType).map((category) => [category, category, ""]); // as choices

  protected override refill(tree: CConfig): void {
    super.refill(tree);
    this.RefreshType();
  }
  AddOrUpdatePartByCurRecord = () => {
    this.updateListRow();
    this.RefreshType();
  };
  RemoveDptPeTargetEntity = (id: Id) => {
    this.removeListRow(id);
    this.RefreshType();
  };

  RefreshDptPeTargetTbl = (tree: CConfig) => this.refill(tree);
  GetPartEntityById = (id: Id) => this.GetEntityById(id); // row of a target
  GetTitleById = (id: Id) => this.nameOf(id, ({ stCategory, nId }) => `${stCategory} [${nId}]`);
  GetTargetById = (id: Id) => this.nameOf(id); // a target's text
  GetComboInfo = (bWithAny?: boolean) => this.choices(bWithAny ? "<Any>" : undefined);
  SetDptPeTargetPermInfo = this.SetPermInfo; // stores the user's rights
  DptPeTargetCanManage = () => this.HasPermission("#hr.pe.dpttarget.", BIT_MANAGE); // may the user manage targets?

  private readonly toGridRow = (row: CPartDptPeTarget) => {
    const { stCategory, stTarget, nSignificance, stSp } = row;
    const significanceTitle = lpk("hr_pe.qualrev.weight_list", null, nSignificance - 1);
    return gridRow(row, [stCategory, stTarget, nSignificance, stSp, significanceTitle], [1, 2, 5]);
  };
  GetDptPeTargetInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.toGridRow, bIncDeprecated, bRev); // the targets as grid rows

  GetDptPeTargetById = this.load;
  GetCurDptPeTarget = (bNew?: boolean) => this.getCurrent(bNew); // the selected target
  AddDptPeTarget = this.add; // creates the selected record on the server
  ResetDptPeTarget = this.save; // saves the selected record
  RevmoeDptPeTarget = this.remove;
  GetDefaultDptPeTargetCust = this.loadDefaultOptions(module.name, "dpt_target");
  RefreshDptPeTargetRevTbl = (tree: CConfig) => this.refillPastList(tree);
  RetriveDptPeTargetListRev = this.loadListAtTime;
  GetDptPeTargetRev = this.loadRevision;
  GetDptPeTargetRevLst = this.listRevisions;
  GetDptPeTargetDiffBrief = this.loadChangeSummary;
  GetDptPeTargetNameByIdRev = this.loadNameAtTime;
}
