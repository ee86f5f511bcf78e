/** Starts the practice server for tests of this module. */
import { type Practice, startPractice as start } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../../src/app/models.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import createHrCommonArea from "../../hr-common/practice.ts";
import { CFINModelMgr } from "../model-mgr.ts";
import createExpensesArea from "../practice.ts";

export { lines, type Practice, tree, tryForms } from "../../../server/for-tests/try-forms.ts";

export async function startPractice(userId = 1): Promise<Practice> {
  const makeModels = () => ({ mdlHRCMNMgr: new CHRCMNModelMgr(), mdlFinMgr: new CFINModelMgr() });
  const practice = await start({
    module: "expenses",
    areas: [createHrCommonArea, createExpensesArea],
    models: makeModels,
    userId,
  });
  await models().mdlFinMgr?.RefreshAll();
  return practice;
}
