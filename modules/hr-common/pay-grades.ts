import { gridRow, markFormer, type RevisionQuery, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig, dword, type Id } from "#records";
import module from "./module.json";
import { CPartPayGrd, CPayGrd } from "./records.ts";

type PayGradeNames = Pick<CPartPayGrd, "nId" | "stCategory" | "stGrade">;
const formatNameWithId = ({ nId, stCategory, stGrade }: PayGradeNames): string => `${stCategory}-${stGrade} [${nId}]`;

export class CHRCMNPayGradMgr extends SettingTable<CPartPayGrd, CPayGrd> {
  apiPath = "HR/PayGrd";
  rowClass = CPartPayGrd;
  recordClass = CPayGrd;

  override name({ stCategory, stGrade }: PayGradeNames): string {
    return `${stCategory}-${stGrade}`;
  }

  /** Returns the lowest pay of a grade. `GetMidById` and `GetHighById` return the middle and the highest one. */
  GetLowById = (id: Id) => this.GetEntityById(id)?.nLow ?? 0;
  GetMidById = (id: Id) => this.GetEntityById(id)?.nMiddle ?? 0;
  GetHighById = (id: Id) => this.GetEntityById(id)?.nHigh ?? 0;
  /** Returns how far the lowest and the highest pay of a grade are from the middle one, in percent. */
  GetPayGradAdvMiddleRange = () => dword.readAt(this.GetAdvOptInfo(), "", "Middle Range", 25);
  HrcmnPayGradCanManage = () => this.HasPermission("#hr.paygrd.", BIT_MANAGE);

  private readonly makeGridRow = (row: CPartPayGrd) => {
    const { stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks, stSp } = row;
    return gridRow(row, [stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks, stSp], [1, 2, 3, 4, 5, 6]);
  };
  /** Returns the grades as rows for a grid. */
  GetPayGradInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.makeGridRow, bIncDeprecated, bRev);
  GetListInfo = this.GetPayGradInfo;
  GetSelCurRecordDetailInfoForGrd = () => this.makeGridRow(this.getCurrent());

  GetDefaultCust = this.loadDefaultOptions(module.name, "paygrd");

  override titleOfCurrentRecord(): string {
    return markFormer(formatNameWithId(this.getCurrent()), this.getCurrent().bIsDeprecated);
  }

  GetCurSelDetailInfo() {
    const { stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks } = this.getCurrent();
    return { Category: stCategory, Grade: stGrade, Low: nLow, Middle: nMiddle, High: nHigh, Remarks: stRemarks };
  }

  GetPayGradNameByIdRev = (at: RevisionQuery) =>
    this.requestNameAtTime(at, (response) => formatNameWithId(new CPartPayGrd(at.nId, response)));
  GetGradById = (id: Id) => this.nameOf(id);
  GetPayGrdComboInfo = () => this.choices();
  RefreshPayGrdTbl = (tree: CConfig) => this.refill(tree);
}

addAliases(CHRCMNPayGradMgr, {
  GetRecordById: "load",
  GetCurPayGrd: "getCurrent",
  AddRecord: "add",
  ResetRecord: "save",
  AddOrUpdateRecordInfo: "updateListRow",
  RevmoeById: "remove",
  RemoveCConfigById: "removeListRow",
  RefreshPayGradRevTbl: "refillPastList",
  RetrivePayGradListRev: "loadListAtTime",
  GetPayGradRev: "loadRevision",
  GetPayGradRevLst: "listRevisions",
  GetPayGradDiffBrief: "loadChangeSummary",
});
