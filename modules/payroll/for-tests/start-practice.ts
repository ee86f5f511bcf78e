/** Starts the practice server for tests of this module. */
import { type PracticeClient, startPracticeClient as start } from "../../../server/for-tests/try-forms.ts";
import { CPayRollModelMgr } from "../model-mgr.ts";
import createPayrollRoutes from "../practice.ts";

export async function startPractice(userId = 1): Promise<PracticeClient & { managers: CPayRollModelMgr }> {
  const managers = new CPayRollModelMgr();
  const makeModels = () => ({ mdlPayRollModelMgr: managers });
  const practice = await start({ module: "payroll", routeCreators: [createPayrollRoutes], models: makeModels, userId });
  practice.server.calls.length = 0;
  return { ...practice, managers };
}
