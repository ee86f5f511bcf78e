/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../../src/app/models.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import createHrCommonRoutes from "../../hr-common/practice.ts";
import { CStaffingModelMgr } from "../model-mgr.ts";
import createRecruitmentRoutes from "../practice.ts";

export {
  lines,
  type PracticeClient as Practice,
  prepareForms as tryForms,
  tree,
} from "../../../server/for-tests/try-forms.ts";

/**
 * Starts the client first and loads the tables afterwards, so tests get managers that are already
 * filled. The default user is 3.
 */
export async function startPractice(userId = 3): Promise<PracticeClient> {
  const moduleModels = { mdlHRCMNMgr: new CHRCMNModelMgr(), mdlStaffingMgr: new CStaffingModelMgr() };
  const practiceClient = await start({
    module: ["hr-common", "recruitment"],
    routeCreators: [createHrCommonRoutes, createRecruitmentRoutes],
    // Returns the same objects on each call, so the loads below fill the very managers that the
    // client uses.
    models: () => moduleModels,
    userId,
  });
  // Even without start tables, this call sets the managers' permissions and offers the query
  // fields.
  moduleModels.mdlStaffingMgr.reuseStartupResponse();
  await models().mdlHRCMNMgr?.loadTables();
  await moduleModels.mdlStaffingMgr.BatchRetriveList();
  return practiceClient;
}
