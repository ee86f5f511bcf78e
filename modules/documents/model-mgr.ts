import type { CDocMgr } from "./documents.ts";
import { CDocTreeMgr } from "./folders.ts";

declare global {
  interface ModuleModels {
    mdlDocModelMgr: CDocModelMgr;
  }
}

export class CDocModelMgr {
  readonly mdlDocTreeMgr = new CDocTreeMgr();
  /** Comes with the view. */
  declare mdlDocMgr: CDocMgr;

  GetDocTreeMgr = () => this.mdlDocTreeMgr;
  GetDocMgr = () => this.mdlDocMgr;
}
