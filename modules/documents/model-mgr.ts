import { asStartUpTask } from "#client";
import type { CDocMgr } from "./documents.ts";
import { CDocTreeMgr } from "./folders.ts";

declare global {
  interface ModuleModels {
    mdlDocModelMgr: CDocModelMgr;
  }
}

export class CDocModelMgr {
  readonly mdlDocTreeMgr = new CDocTreeMgr(); // manager of folders
  /** Created by view.ts, so undefined until the view has loaded. */
  declare mdlDocMgr: CDocMgr; // manager of documents

  GetDocTreeMgr = () => this.mdlDocTreeMgr; // manager of folders
  GetDocMgr = () => this.mdlDocMgr; // manager of documents

  /** Does nothing, but third-party code calls it on every module. Folders load at start-up, documents when a folder opens. */
  RefreshAll = asStartUpTask(async () => {});
}
