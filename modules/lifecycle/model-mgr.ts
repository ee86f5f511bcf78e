/*
 * Holds the single manager of contract and exit data, and declares the model's type under
 * `mdlHREMMgr`.
 */
import { addAliases } from "#records";
import { CHREMUserExtMgr } from "./extensions.ts";

declare global {
  interface ModuleModels {
    mdlHREMMgr: CHREMModelMgr;
  }
}

export class CHREMModelMgr {
  private readonly contractAndExitMgr = new CHREMUserExtMgr();
  getContractAndExitMgr = () => this.contractAndExitMgr;
}

addAliases(CHREMModelMgr, {
  GetExtUserMgr: "getContractAndExitMgr",
});
