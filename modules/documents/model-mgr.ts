import { asStartUpTask } from "#client";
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

  /** Others call it of every module. Folders come when the client starts, documents when somebody looks at them. */
  RefreshAll = asStartUpTask(async () => {});
}
