/** Starts the practice server for tests of this module. */
import { type Practice, startPractice as start } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../../src/app/models.ts";
import { CHRAMModelMgr } from "../model-mgr.ts";
import createAttendanceArea from "../practice.ts";

export { lines, type Practice, tree, tryForms } from "../../../server/for-tests/try-forms.ts";

export async function startPractice(userId = 1): Promise<Practice> {
  const createModels = () => ({ mdlHRAMMgr: new CHRAMModelMgr() });
  const practice = await start({ module: "attendance", areas: [createAttendanceArea], models: createModels, userId });
  await models().mdlHRAMMgr?.BatchRetriveList();
  return practice;
}
