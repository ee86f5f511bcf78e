import { gridRow, lpk, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, type Id, LocaleCompare } from "#records";
import module from "./module.json";
import { CCurrency, CPartCurrency } from "./records.ts";

type CurrencyChoiceRow = [id: number, name: string, phrase: string, order?: string];

/** The table of currencies. Amounts in expense requests refer to its ids. */
export class CCurrencyMgr extends SettingTable<CPartCurrency, CCurrency> {
  path = "FIN/EXP/Currency";
  row = CPartCurrency;
  record = CCurrency;

  /** Returns the active currencies, sorted by sequence and name. */
  GetComboInfo({ bAddNone = false } = {}): CurrencyChoiceRow[] {
    const rows = this.listActiveRows().map(({ nId, stName, _stSp, stSequence }): Required<CurrencyChoiceRow> => {
      return [nId, stName, _stSp, stSequence + stName];
    });
    const sortedRows: CurrencyChoiceRow[] = rows.sort((a, b) => LocaleCompare(a[3], b[3]));
    return bAddNone ? [...sortedRows, [0, lpk("<None>"), ""]] : sortedRows;
  }

  /** Returns the company's own currency: the first with the rate 1, also a deprecated one. */
  GetLocalCurrency = (): CPartCurrency | undefined =>
    this.listAllRows().find(({ nExchangeRate }) => nExchangeRate === 1);

  // ---- used by the desktop client's editor ----

  private readonly toGridRow = (row: CPartCurrency) =>
    gridRow(row, [row.stName, row.stAbbreviative, row.nExchangeRate, row.stSp], [1, 2, 3]);
  GetListInfo = (bWithRetired?: boolean, bRevision?: boolean) =>
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision);

  CurrencyCanManage = () => this.HasPermission("#fin.exp.currency.", BIT_MANAGE); // may the user manage currencies?
  GetById = this.load;
  GetCurCurrency = (bNew?: boolean) => this.getCurrent(bNew); // the selected currency
  GetDefaultCust = this.loadDefaultOptions(module.name, "currency");
  Add = this.add; // creates the selected record on the server
  Reset = this.save; // saves the selected record
  AddOrUpdateCConfig = () => this.updateListRow(); // copies the selected record into its row
  RemoveById = this.remove;
  RemoveCConfigById = (id: Id) => this.removeListRow(id);
  RetriveCurrencyListRev = this.loadListAtTime;
  GetCurrencyRev = this.loadRevision;
  GetCurrencyRevLst = this.listRevisions;
  GetCurrencyDiffBrief = this.loadChangeSummary;
  GetCurrencyNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at, undefined, "GetMinInfo");
}
