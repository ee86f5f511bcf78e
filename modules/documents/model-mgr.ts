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
  /** Created by view.ts, so undefined until the view has loaded. */
  declare mdlDocMgr: CDocMgr;

  GetDocTreeMgr = () => this.mdlDocTreeMgr;
  GetDocMgr = () => this.mdlDocMgr;

  /** Does nothing, but third-party code calls it on every module. Folders load at start-up, documents when a folder opens. */
  RefreshAll = asStartUpTask(async () => {});
}
