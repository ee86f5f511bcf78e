/*
 * Creates the document manager, attaches it to the shared model and defines the module's view. The
 * manager must be attached before a panel is made, because panels fetch it from the model.
 */
import { defineView, offerQueryFields } from "#forms";
import { CDocMgr } from "./documents.ts";
import { CDocTreeMgr } from "./folders.ts";
import { documentModel } from "./managers.ts";
import { CDocModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { FolderPanel } from "./panels/documents.ts";
import { makeDocumentQueryFields } from "./query-fields.ts";
import * as records from "./records.ts";

const documentMgr = new CDocMgr();
documentModel().documentMgr = documentMgr;
offerQueryFields(documentMgr, makeDocumentQueryFields(documentModel().getFolderMgr()));
defineView(module.name, {
  // Each call makes a new panel at the top level, since no folder id is passed.
  panel: () => new FolderPanel(),
  panelName: "iDocMgrPnl",
  globals: { "QXMS.MODEL": { CDocModelMgr }, "QXMS.MODEL.DOC": { ...records, CDocTreeMgr, CDocMgr } },
});
