import { gridRow, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig, type Id, LocaleCompare, texts } from "#records";
import module from "./module.json";
import { CBankAcct, CPartBankAcct } from "./records.ts";

/** Account sets: the types of bank cards that an employee has. */
export class CHRCMNBankAcctMgr extends SettingTable<CPartBankAcct, CBankAcct> {
  apiPath = "HR/BankAcct";
  rowClass = CPartBankAcct;
  recordClass = CBankAcct;

  listBankAccountSetChoices = (bNoNone?: boolean) => this.choices(bNoNone ? undefined : "<None>");
  /** Returns the card types of a set of bank accounts. */
  GetCardsByBankAcctId = (id: Id) => this.GetEntityById(id)?.ggstCards ?? [];
  BankAcctCanManage = () => this.HasPermission("#hr.bankacct.", BIT_MANAGE);

  GetBanksFromAdvOpt(): [bank: string][] {
    const banks = texts.readAt(this.GetAdvOptInfo(), "", "Banks").filter(Boolean);
    return banks.sort(LocaleCompare).map((bank) => [bank]);
  }

  /** Passes all card types to the callback. Loads every account set for this, so the last one becomes the current record. */
  async GetAllBankAcctTypes({ fnCb }: { fnCb?: (rows: [string, string][]) => void }): Promise<void> {
    if (!fnCb) return;
    const categories = new Set<string>();
    for (const { nId } of this.listAllRows()) {
      const result = await this.load(nId);
      if (result.bOk) for (const [category] of result.value.ggstCards) categories.add(category);
    }
    fnCb([...categories].map((category) => [category, category]));
  }

  private readonly makeGridRow = (row: CPartBankAcct) => gridRow(row, [row.stName, row.stDesc, row.stSp], [1, 2]);
  /** Returns the sets of bank accounts as rows for a grid. */
  GetBankAcctInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.makeGridRow, bIncDeprecated, bRev);

  GetDefaultCust = this.loadDefaultOptions(module.name, "bankacct");
  RefreshBankAcctTbl = (tree: CConfig) => this.refill(tree);
}

addAliases(CHRCMNBankAcctMgr, {
  GetBankAcctNameByIdRev: "loadNameAtTime",
  GetById: "load",
  GetCurBankAcct: "getCurrent",
  AddOrUpdateCConfig: "updateListRow",
  RemoveById: "remove",
  RemoveCConfigById: "removeListRow",
  RefreshBankAcctRevTbl: "refillPastList",
  RetriveBankAcctListRev: "loadListAtTime",
  GetBankAcctRev: "loadRevision",
  GetBankAcctRevLst: "listRevisions",
  GetBankAcctDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  GetBankAcctComboInfo: "listBankAccountSetChoices",
});
