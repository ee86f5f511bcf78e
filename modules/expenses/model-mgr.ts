import { showFailure } from "#client";
import { CCurrencyMgr } from "./currencies.ts";

declare global {
  interface ModuleModels {
    mdlFinMgr: CFINModelMgr;
  }
}

export class CFINModelMgr {
  readonly mdlCurrencyMgr = new CCurrencyMgr();
  GetCurrencyMgr = () => this.mdlCurrencyMgr;

  async RefreshAll(): Promise<void> {
    const answer = await this.mdlCurrencyMgr.RetriveList(null, null, { bShowLoadMask: false });
    if (!answer.bOk) showFailure("fin_exp.err.set.currency.loadcfg", answer);
  }
}
