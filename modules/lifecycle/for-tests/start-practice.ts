/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import createHrCommonRoutes from "../../hr-common/practice.ts";
import { CHREMModelMgr } from "../model-mgr.ts";
import createLifecycleRoutes from "../practice.ts";

export {
  lines,
  type PracticeClient as Practice,
  prepareForms as tryForms,
  tree,
} from "../../../server/for-tests/try-forms.ts";

/**
 * Starts both modules as the given user, employee 3 by default, and resolves once the HR tables
 * are loaded.
 */
export async function startPractice(userId = 3): Promise<PracticeClient> {
  const moduleModels = { mdlHRCMNMgr: new CHRCMNModelMgr(), mdlHREMMgr: new CHREMModelMgr() };
  const moduleNames = ["hr-common", "lifecycle"];
  const practiceClient = await start({
    module: moduleNames,
    routeCreators: [createHrCommonRoutes, createLifecycleRoutes],
    // Hands out the instances made above, so the tables loaded below end up in the same manager
    // that the client uses.
    models: () => moduleModels,
    userId,
  });
  // This waits for the client, because loading needs the running practice server.
  await moduleModels.mdlHRCMNMgr.loadTables();
  return practiceClient;
}
