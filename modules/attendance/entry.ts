import { defineModule, models } from "#client";
import { CHRAMModelMgr } from "./model-mgr.ts";
import module from "./module.json";

defineModule({
  ...module,
  models: () => ({ mdlHRAMMgr: new CHRAMModelMgr() }),
  startUp: [() => models().mdlHRAMMgr?.BatchRetriveList({ bShowLoadMask: false })],
});
