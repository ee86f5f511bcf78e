/** For tests: a fresh practice company with this module, and one of its people logged in. */
import { readMainPack, readPackFolder } from "../../../scripts/language-packs.ts";
import workflowArea from "../../../server/areas/workflow-area.ts";
import { answerInProcess } from "../../../server/in-process.ts";
import { setMainPack } from "../../../src/app/lpk.ts";
import { models, setModels } from "../../../src/app/models.ts";
import { screens } from "../../../src/app/screens.ts";
import { CLangPack } from "../../../src/core/lang-pack.ts";
import { CModelMgr } from "../../../src/model/model-mgr.ts";
import { withWorkflowModels } from "../../../src/workflow/model/workflow-models.ts";
import type { Practice } from "../../attendance/requests/try-form.ts";
import { CHRCMNModelMgr } from "../../hr-common/model-mgr.ts";
import hrCommonArea from "../../hr-common/practice.ts";
import { CHREMModelMgr } from "../model-mgr.ts";
import lifecycleArea from "../practice.ts";

export async function startPractice(userId = 3): Promise<Practice> {
  const packs = await Promise.all([
    readMainPack("lpk", "en"),
    readPackFolder("modules/hr-common/lpk/en"),
    readPackFolder("modules/lifecycle/lpk/en"),
  ]);
  // The packs are merged from left to right: if two have the same key, the text of the later one
  // wins, so a module can replace a text of the main pack.
  setMainPack(new CLangPack(Object.assign({}, ...packs)));
  const server = answerInProcess([workflowArea, hrCommonArea, lifecycleArea]);
  // The user has to be set before GetSelfInfo below, which is the first call that asks for the
  // current user.
  server.userId = userId;
  const modules = { mdlHRCMNMgr: new CHRCMNModelMgr(), mdlHREMMgr: new CHREMModelMgr() };
  // models() is used from the next line on, so the managers must be registered first. The two
  // module managers are added as members of the same object.
  setModels(Object.assign(withWorkflowModels(new CModelMgr()), modules));
  await models().GetAppMgr().GetSelfInfo();
  await models().BatchRetriveList();
  await modules.mdlHRCMNMgr.BatchRetriveList();
  const boxes: string[] = [];
  // The returned array is the one that showBox fills, so boxes that appear after the return are in
  // it too.
  screens.showBox = ({ markup }) => boxes.push(markup);
  return { server, boxes };
}
