import { defineModule, models } from "#client";
import { CDocModelMgr } from "./model-mgr.ts";
import module from "./module.json";

const view = defineModule({
  ...module,
  names: {
    app: { ActiveDocMgrPnl: () => view.open() },
    "app.IMPL.BMOD.DOC": { ctlDoc: { GetContainerStatus: () => view.GetContainerStatus() } },
  },
  models: () => ({ mdlDocModelMgr: new CDocModelMgr() }),
  startUp: [() => models().mdlDocModelMgr?.GetDocTreeMgr().RetriveList(null, { bShowLoadMask: false })],
  mainRow: {
    id: "idListDocMgr",
    title: "gen_dmgr.Document Management",
    glyph: "icon-req icon-wendangguanli",
    order: 6000,
    window: "#gen_dmgr.",
  },
});
