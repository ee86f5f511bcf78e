/** Starts the practice server for tests of this module. */
import { type Practice, startPractice as start } from "../../../server/for-tests/try-forms.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import createHrCommonArea from "../../hr-common/practice.ts";
import { CHREMModelMgr } from "../model-mgr.ts";
import createLifecycleArea from "../practice.ts";

export { lines, type Practice, tree, tryForms } from "../../../server/for-tests/try-forms.ts";

export async function startPractice(userId = 3): Promise<Practice> {
  const moduleModels = { mdlHRCMNMgr: new CHRCMNModelMgr(), mdlHREMMgr: new CHREMModelMgr() };
  const moduleNames = ["hr-common", "lifecycle"];
  const practice = await start({
    module: moduleNames,
    areas: [createHrCommonArea, createLifecycleArea],
    models: () => moduleModels,
    userId,
  });
  await moduleModels.mdlHRCMNMgr.BatchRetriveList();
  return practice;
}
