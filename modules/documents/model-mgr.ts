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
  readonly folderMgr = new CDocTreeMgr(); // manager of folders
  /** Created by view.ts, so undefined until the view has loaded. */
  declare documentMgr: CDocMgr; // manager of documents

  getFolderMgr = () => this.folderMgr; // manager of folders
  getDocumentMgr = () => this.documentMgr; // manager of documents

  /** Does nothing, but third-party code calls it on every module. Folders load at start-up, documents when a folder opens. */
  RefreshAll = asStartUpTask(async () => {});
}

addAliases(CDocModelMgr, {
  mdlDocTreeMgr: "folderMgr",
  mdlDocMgr: "documentMgr",
  GetDocTreeMgr: "getFolderMgr",
  GetDocMgr: "getDocumentMgr",
});
