/*
 * Owns the module's one currency manager and loads its table, showing a message if the load at
 * start-up fails.
 */
import { asStartUpTask, showFailure, TablesMgr } from "#client";
import { CCurrencyMgr } from "./currencies.ts";

declare global {
  interface ModuleModels {
    mdlFinMgr: CFINModelMgr;
  }
}

export class CFINModelMgr extends TablesMgr {
  apiPath = "FIN/EXP";
  readonly mdlCurrencyMgr = new CCurrencyMgr();
  GetCurrencyMgr = () => this.mdlCurrencyMgr;

  /**
   * Loading goes through this wrapper, whose options are passed on as the third argument;
   * RefreshAll uses it to hide the load mask.
   */
  readonly loadCurrencies = this.setTablesLoader((o) => this.mdlCurrencyMgr.RetriveList(null, null, o));

  /** Loads the currencies, and shows a failure. */
  RefreshAll = asStartUpTask(async () => {
    const result = await this.loadCurrencies({ bShowLoadMask: false });
    if (!result.bOk) showFailure("fin_exp.err.set.currency.loadcfg", result);
  });
}
