import { defineModule, models } from "#client";
import { CDocModelMgr } from "./model-mgr.ts";
import module from "./module.json";

const ctlDoc = {
  Init(): void {},
  GetContainerStatus: () => view.GetContainerStatus(),
  get iStatus() {
    return view.GetContainerStatus();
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

const view = defineModule({
  ...module,
  globals: {
    app: { ActiveDocMgrPnl: () => view.open() },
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
