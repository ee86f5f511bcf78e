/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import createHrCommonRoutes from "../../hr-common/practice.ts";
import { CHRPEModelMgr } from "../model-mgr.ts";
import createPerformanceRoutes from "../practice.ts";

/**
 * Resolves only after both managers have loaded their data, so a test can read `managers` at once.
 */
export async function startPractice(userId = 4): Promise<PracticeClient & { managers: CHRPEModelMgr }> {
  // Created up front, because the function still needs both managers after `start` has returned.
  const moduleModels = { mdlHRCMNMgr: new CHRCMNModelMgr(), mdlHrPeMgr: new CHRPEModelMgr() };
  const moduleNames = ["hr-common", "performance"];
  const practiceClient = await start({
    module: moduleNames,
    routeCreators: [createHrCommonRoutes, createPerformanceRoutes],
    // Returns the same object on each call, so the client and the test share one set of managers.
    models: () => moduleModels,
    userId,
  });
  moduleModels.mdlHrPeMgr.reuseStartupResponse();
  // The two loads run side by side. If either rejects, `startPractice` rejects too.
  await Promise.all([moduleModels.mdlHRCMNMgr.loadTables(), moduleModels.mdlHrPeMgr.BatchRetriveList()]);
  return { ...practiceClient, managers: moduleModels.mdlHrPeMgr };
}
