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
  GetGradById = (id: Id) => this.nameOf(id); // name of a pay grade
  GetLowById = (id: Id) => this.GetEntityById(id)?.nLow ?? 0; // lowest pay of a grade
  GetMidById = (id: Id) => this.GetEntityById(id)?.nMiddle ?? 0; // middle pay of a grade
  GetHighById = (id: Id) => this.GetEntityById(id)?.nHigh ?? 0; // highest pay of a grade
  GetPayGrdComboInfo = () => this.choices(); // the pay grades as choices
  GetPayGradAdvMiddleRange = () => this.GetAdvOptInfo().ReadDWord("", "Middle Range", 25);
  HrcmnPayGradCanManage = () => this.HasPermission("#hr.paygrd.", BIT_MANAGE); // may the user manage pay grades?

  private readonly makeGridRow = (row: CPartPayGrd) => {
    const { stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks, stSp } = row;
    return gridRow(row, [stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks, stSp], [1, 2, 3, 4, 5, 6]);
  };
  GetPayGradInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.makeGridRow, bIncDeprecated, bRev);
  GetListInfo = this.GetPayGradInfo;
  GetSelCurRecordDetailInfoForGrd = () => this.makeGridRow(this.getCurrent()); // the current pay grade as a grid row

  GetRecordById = this.load; // loads a pay grade and makes it current
  GetCurPayGrd = (bNew?: boolean) => this.getCurrent(bNew);
  AddRecord = this.add;
  ResetRecord = this.save; // saves the current pay grade
  AddOrUpdateRecordInfo = () => this.updateListRow(); // updates the current pay grade's row
  RevmoeById = this.remove;
  RemoveCConfigById = (id: Id) => this.removeListRow(id); // removes the row, but not on the server
  GetDefaultCust = this.loadDefaultOptions(module.name, "paygrd"); // loads default options

  override GetCurSelWinTitle(): string {
    return markFormer(formatNameWithId(this.getCurrent()), this.getCurrent().bIsDeprecated);
  }

  GetCurSelDetailInfo() {
    const { stCategory, stGrade, nLow, nMiddle, nHigh, stRemarks } = this.getCurrent();
    return { Category: stCategory, Grade: stGrade, Low: nLow, Middle: nMiddle, High: nHigh, Remarks: stRemarks };
  }

  RefreshPayGradRevTbl = (tree: CConfig) => this.refillPastList(tree);
  RetrivePayGradListRev = this.loadListAtTime; // loads the pay grades of a past time
  GetPayGradRev = this.loadRevision;
  GetPayGradRevLst = this.listRevisions;
  GetPayGradDiffBrief = this.loadChangeSummary;
  GetPayGradNameByIdRev = (at: RevisionQuery) =>
    this.loadNameAtTime(at, (response) => formatNameWithId(new CPartPayGrd(at.nId, response)));
}
