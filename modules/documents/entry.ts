/*
 * Registers the documents module with the client: its globals, its model manager, its start-up
 * task and its row in the main list. The start-up task loads the folders without a load mask. The
 * controller's getters look up the managers at each access, so they see a document manager that is
 * assigned later.
 */
import { defineModule, ModuleController, models } from "#client";
import { CDocModelMgr } from "./model-mgr.ts";
import module from "./module.json";

class DocumentsController extends ModuleController {
  moduleName = module.name;
  get mdlUserMgr() {
    return models().GetUserMgr();
  }
  get mdlDocMgr() {
    return models().mdlDocModelMgr?.getDocumentMgr();
  }
  get mdlDocTreeMgr() {
    return models().mdlDocModelMgr?.getFolderMgr();
  }
}

const documentsModule = defineModule({
  ...module,
  globals: {
    app: { ActiveDocMgrPnl: () => documentsModule.open() },
    "app.IMPL.BMOD.DOC": { ctlDoc: new DocumentsController() },
  },
  models: () => ({ mdlDocModelMgr: new CDocModelMgr() }),
  startUp: [() => models().mdlDocModelMgr?.getFolderMgr().RetriveList(null, { bShowLoadMask: false })],
  mainRow: {
    id: "idListDocMgr",
    title: "gen_dmgr.Document Management",
    icon: "icon-req icon-wendangguanli",
    order: 6000,
    window: "#gen_dmgr.",
  },
});
