import { defineModule, models } from "#client";
import { CHRPEModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { messages, todos } from "./todos.ts";

defineModule({
  ...module,
  names: { "QXMS.MODEL": { CHRPEModelMgr } },
  models: () => ({ mdlHrPeMgr: new CHRPEModelMgr() }),
  startUp: [() => models().mdlHrPeMgr?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
});
