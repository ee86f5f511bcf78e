/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../../src/app/models.ts";
import { CHRAMModelMgr } from "../model-mgr.ts";
import createAttendanceRoutes from "../practice.ts";

export {
  lines,
  type PracticeClient as Practice,
  prepareForms as tryForms,
  tree,
} from "../../../server/for-tests/try-forms.ts";

/**
 * Starts a practice client with this module's routes and a model manager, signed in as user 1
 * unless a test passes another ID.
 */
export async function startPractice(userId = 1): Promise<PracticeClient> {
  // A factory, so each call makes a new manager with nothing loaded.
  const createModels = () => ({ mdlHRAMMgr: new CHRAMModelMgr() });
  const practiceClient = await start({
    module: "attendance",
    routeCreators: [createAttendanceRoutes],
    models: createModels,
    userId,
  });
  // Awaited before the client is returned, so a test doesn't start while the manager's lists are
  // still loading. `models()` is called only after `start`, which receives the factory.
  await models().mdlHRAMMgr?.BatchRetriveList();
  return practiceClient;
}
