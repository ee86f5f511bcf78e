import { SettingTable } from "#client";
import { LocaleCompare } from "#records";
import { CCurrency, CPartCurrency } from "./records.ts";

/** Every amount of an expense request names its currency by this table's id. */
export class CCurrencyMgr extends SettingTable<CPartCurrency, CCurrency> {
  path = "FIN/EXP/Currency";
  row = CPartCurrency;
  record = CCurrency;

  /** Id, name, search phrase, and the text by which they are sorted. */
  GetComboInfo(): [id: number, name: string, phrase: string, order: string][] {
    const rows = this.live().map(({ nId, stName, _stSp, stSequence }): [number, string, string, string] => [
      nId,
      stName,
      _stSp,
      stSequence + stName,
    ]);
    return rows.sort((a, b) => LocaleCompare(a[3], b[3]));
  }

  GetLocalCurrency = (): CPartCurrency | undefined => this.all().find(({ nExchangeRate }) => nExchangeRate === 1);
}
