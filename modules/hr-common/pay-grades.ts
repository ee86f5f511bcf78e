import { gridRow, markFormer, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type Id } from "#records";
import module from "./module.json";
import { CPartPayGrd, CPayGrd } from "./records.ts";

type PayGradeNames = Pick<CPartPayGrd, "nId" | "stCategory" | "stGrade">;
const formatNameWithId = ({ nId, stCategory, stGrade }: PayGradeNames): string => `${stCategory}-${stGrade} [${nId}]`;

export class CHRCMNPayGradMgr extends SettingTable<CPartPayGrd, CPayGrd> {
  path = "HR/PayGrd";
  row = CPartPayGrd;
  record = CPayGrd;

  override name({ stCategory, stGrade }: PayGradeNames): string {
    return `${stCategory}-${stGrade}`;
  }

  RefreshPayGrdTbl = (tree: CConfig) => this.refill(tree);
  GetGradById = (id: Id) => this.nameOf(id);
  GetLowById = (id: Id) => this.GetEntityById(id)?.nLow ?? 0;
  GetMidById = (id: Id) => this.GetEntityById(id)?.nMiddle ?? 0;
  GetHighById = (id: Id) => this.GetEntityById(id)?.nHigh ?? 0;
  GetPayGrdComboInfo = () => this.choices();
  GetPayGradAdvMiddleRange = () => this.GetAdvOptInfo().ReadDWord("", "Middle Range", 25);
  HrcmnPayGradCanManage = () => this.HasPermission("#hr.paygrd.", BIT_MANAGE);

  private readonly makeGridRow = (row: CPartPayGrd) => {
    const { stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks, stSp } = row;
    return gridRow(row, [stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks, stSp], [1, 2, 3, 4, 5, 6]);
  };
  GetPayGradInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.makeGridRow, bIncDeprecated, bRev);
  GetListInfo = this.GetPayGradInfo;
  GetSelCurRecordDetailInfoForGrd = () => this.makeGridRow(this.getCurrent());

  GetRecordById = this.load;
  GetCurPayGrd = (bNew?: boolean) => this.getCurrent(bNew);
  AddRecord = this.add;
  ResetRecord = this.save;
  AddOrUpdateRecordInfo = () => this.updateListRow();
  RevmoeById = this.remove;
  RemoveCConfigById = (id: Id) => this.removeListRow(id);
  GetDefaultCust = this.loadDefaultOptions(module.name, "paygrd");

  override GetCurSelWinTitle(): string {
    return markFormer(formatNameWithId(this.getCurrent()), this.getCurrent().bIsDeprecated);
  }

  GetCurSelDetailInfo() {
    const { stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks } = this.getCurrent();
    return { Category: stCategory, Grade: stGrade, Low: nLow, Middle: nMiddle, High: nHigh, Remarks: stRemarks };
  }

  RefreshPayGradRevTbl = (tree: CConfig) => this.refillPastList(tree);
  RetrivePayGradListRev = this.loadListAtTime;
  GetPayGradRev = this.loadRevision;
  GetPayGradRevLst = this.listRevisions;
  GetPayGradDiffBrief = this.loadChangeSummary;
  GetPayGradNameByIdRev = (at: RevisionQuery) =>
    this.loadNameAtTime(at, (response) => formatNameWithId(new CPartPayGrd(at.nId, response)));
}
