import { gridRow, lpk, type RevisionQuery, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, LocaleCompare } from "#records";
import module from "./module.json";
import { CCurrency, CPartCurrency } from "./records.ts";

type CurrencyChoiceRow = [id: number, name: string, phrase: string, order?: string];

/** The table of currencies. Amounts in expense requests refer to its ids. */
export class CCurrencyMgr extends SettingTable<CPartCurrency, CCurrency> {
  apiPath = "FIN/EXP/Currency";
  rowClass = CPartCurrency;
  recordClass = CCurrency;

  /** Returns the active currencies, sorted by sequence and name. */
  listCurrencyChoices({ bAddNone = false } = {}): CurrencyChoiceRow[] {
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
  /** Returns the currencies as rows for a grid. */
  GetListInfo = (bWithRetired?: boolean, bRevision?: boolean) =>
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision);

  CurrencyCanManage = () => this.HasPermission("#fin.exp.currency.", BIT_MANAGE);
  GetDefaultCust = this.loadDefaultOptions(module.name, "currency");
  GetCurrencyNameByIdRev = (at: RevisionQuery) => this.requestNameAtTime(at, undefined, "GetMinInfo");
}

addAliases(CCurrencyMgr, {
  GetById: "load",
  GetCurCurrency: "getCurrent",
  AddOrUpdateCConfig: "updateListRow",
  RemoveById: "remove",
  RemoveCConfigById: "removeListRow",
  RetriveCurrencyListRev: "loadListAtTime",
  GetCurrencyRev: "loadRevision",
  GetCurrencyRevLst: "listRevisions",
  GetCurrencyDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  GetComboInfo: "listCurrencyChoices",
});
