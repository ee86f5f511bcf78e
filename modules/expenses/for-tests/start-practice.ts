/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../../src/app/models.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import createHrCommonRoutes from "../../hr-common/practice.ts";
import { CFINModelMgr } from "../model-mgr.ts";
import createExpensesRoutes from "../practice.ts";

export {
  lines,
  type PracticeClient as Practice,
  prepareForms as tryForms,
  tree,
} from "../../../server/for-tests/try-forms.ts";

/**
 * Resolves once the currencies are loaded, so tests can look up names and rates at once.
 */
export async function startPractice(userId = 1): Promise<PracticeClient> {
  // Builds new managers when called, so no currency table is carried over from an earlier start.
  const makeModels = () => ({ mdlHRCMNMgr: new CHRCMNModelMgr(), mdlFinMgr: new CFINModelMgr() });
  const practiceClient = await start({
    module: "expenses",
    routeCreators: [createHrCommonRoutes, createExpensesRoutes],
    models: makeModels,
    userId,
  });
  // Has to follow the start, which provides both the models and the server that answers this call.
  await models().mdlFinMgr?.loadCurrencies();
  return practiceClient;
}
