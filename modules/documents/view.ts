import { defineView, offerQueryFields } from "#forms";
import { CDocMgr } from "./documents.ts";
import { CDocTreeMgr } from "./folders.ts";
import { managers } from "./managers.ts";
import { CDocModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { DocMgrFramePanel } from "./panels/documents.ts";
import { documentFields } from "./query-fields.ts";
import * as records from "./records.ts";

const own = managers();
own.mdlDocMgr = new CDocMgr();
offerQueryFields(own.mdlDocMgr, documentFields(own.GetDocTreeMgr()));
defineView(module.name, {
  panel: () => new DocMgrFramePanel(),
  panelName: "iDocMgrPnl",
  globals: { "QXMS.MODEL": { CDocModelMgr }, "QXMS.MODEL.DOC": { ...records, CDocTreeMgr, CDocMgr } },
});
