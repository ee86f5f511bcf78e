import { defineModule, models } from "#client";
import { CDocModelMgr } from "./model-mgr.ts";
import module from "./module.json";

const ctlDoc = {
  // third-party code calls this controller
  Init(): void {},
  GetContainerStatus: () => documentsView.GetContainerStatus(),
  get iStatus() {
    return documentsView.GetContainerStatus();
  },
  get mdlUserMgr() {
    return models().GetUserMgr();
  },
  get mdlDocMgr() {
    return models().mdlDocModelMgr?.GetDocMgr();
  },
  get mdlDocTreeMgr() {
    return models().mdlDocModelMgr?.GetDocTreeMgr();
  },
};

const documentsView = defineModule({
  ...module,
  globals: {
    app: { ActiveDocMgrPnl: () => documentsView.open() },
    "app.IMPL.BMOD.DOC": { ctlDoc },
  },
  models: () => ({ mdlDocModelMgr: new CDocModelMgr() }),
  startUp: [() => models().mdlDocModelMgr?.GetDocTreeMgr().RetriveList(null, { bShowLoadMask: false })],
  mainRow: {
    id: "idListDocMgr",
    title: "gen_dmgr.Document Management",
    icon: "icon-req icon-wendangguanli",
    order: 6000,
    window: "#gen_dmgr.",
  },
});
