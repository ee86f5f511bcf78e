/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { CTrnModelMgr } from "../model-mgr.ts";
import createTrainingRoutes from "../practice.ts";

export {
  lines,
  type PracticeClient as Practice,
  prepareForms as tryForms,
  tree,
} from "../../../server/for-tests/try-forms.ts";

/** Doesn't load courses and institutions. Tests that need them call `loadTables`. */
export async function startPractice(userId: number): Promise<PracticeClient> {
  const mdlTrnMgr = new CTrnModelMgr();
  const practiceClient = await start({
    module: "training",
    routeCreators: [createTrainingRoutes],
    models: () => ({ mdlTrnMgr }),
    userId,
  });
  mdlTrnMgr.reuseStartupResponse();
  practiceClient.server.calls.length = 0;
  return practiceClient;
}
