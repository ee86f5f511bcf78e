import { defineModule, models } from "#client";
import { CHRAMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { TranslateOper } from "./summaries.ts";

defineModule({
  ...module,
  models: () => ({ mdlHRAMMgr: new CHRAMModelMgr() }),
  startUp: [() => models().mdlHRAMMgr?.BatchRetriveList({ bShowLoadMask: false })],
  summary: { text: TranslateOper },
});
