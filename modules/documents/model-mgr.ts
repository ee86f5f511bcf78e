import { asStartUpTask } from "#client";
import { addAliases } from "#records";
import type { CDocMgr } from "./documents.ts";
import { CDocTreeMgr } from "./folders.ts";

declare global {
  interface ModuleModels {
    mdlDocModelMgr: CDocModelMgr;
  }
}

export class CDocModelMgr {
  readonly folderMgr = new CDocTreeMgr();
  /** Created by view.ts, so undefined until the view has loaded. */
  declare documentMgr: CDocMgr;

  getFolderMgr = () => this.folderMgr;
  getDocumentMgr = () => this.documentMgr;

  /** Third-party code refreshes every module, but here folders load at start-up, and documents when a folder opens. */
  RefreshAll = asStartUpTask(async () => {});
}

addAliases(CDocModelMgr, {
  mdlDocTreeMgr: "folderMgr",
  mdlDocMgr: "documentMgr",
  GetDocTreeMgr: "getFolderMgr",
  GetDocMgr: "getDocumentMgr",
});
