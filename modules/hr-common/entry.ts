import { defineModule, models } from "#client";
import { CHRCMNModelMgr } from "./model-mgr.ts";
import module from "./module.json";

defineModule({
  ...module,
  models: () => ({ mdlHRCMNMgr: new CHRCMNModelMgr() }),
  startUp: [() => models().mdlHRCMNMgr?.BatchRetriveList({ bShowLoadMask: false })],
});
