/** Starts the practice server for tests of this module. */
import { type Practice, startPractice as start } from "../../../server/for-tests/try-forms.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import hrCommonArea from "../../hr-common/practice.ts";
import { CHRPEModelMgr } from "../model-mgr.ts";
import performanceArea from "../practice.ts";

export async function startPractice(userId = 4): Promise<Practice & { managers: CHRPEModelMgr }> {
  const own = { mdlHRCMNMgr: new CHRCMNModelMgr(), mdlHrPeMgr: new CHRPEModelMgr() };
  const module = ["hr-common", "performance"];
  const practice = await start({ module, areas: [hrCommonArea, performanceArea], models: () => own, userId });
  own.mdlHrPeMgr.reuseStartupResponse();
  await Promise.all([own.mdlHRCMNMgr.BatchRetriveList(), own.mdlHrPeMgr.BatchRetriveList()]);
  return { ...practice, managers: own.mdlHrPeMgr };
}
