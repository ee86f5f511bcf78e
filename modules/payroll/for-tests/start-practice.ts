/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { CPayRollModelMgr } from "../model-mgr.ts";
import createPayrollRoutes from "../practice.ts";

/**
 * Starts a client for the given user and returns it with the payroll manager. `managers` is the
 * same object that the client's models contain, so tests and client share its state.
 */
export async function startPractice(userId = 1): Promise<PracticeClient & { managers: CPayRollModelMgr }> {
  const payrollMgr = new CPayRollModelMgr();
  const makeModels = () => ({ mdlPayRollModelMgr: payrollMgr });
  const practiceClient = await start({
    module: "payroll",
    routeCreators: [createPayrollRoutes],
    models: makeModels,
    userId,
  });
  // Drops the calls made during the start, so that tests find only their own.
  practiceClient.server.calls.length = 0;
  return { ...practiceClient, managers: payrollMgr };
}
