/** Opens a user's requests panel without a page. */
import { setModels } from "../../src/app/models.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { CWorkflowCtl } from "../../src/workflow/controllers.ts";
import { addWorkflowManagers } from "../../src/workflow/model/workflow-models.ts";
import { CWorkFlowPanel } from "../../src/workflow/panel/workflow-panel.ts";
import type { InProcessServer } from "./in-process.ts";

export async function openRequestsPanel(server: InProcessServer, userId: number): Promise<CWorkFlowPanel> {
  // The server answers as this user from here on, so the id is set before the models load the
  // logged-in user. The panel comes last, after the managers are registered and loaded, and then
  // fetches its own lists.
  server.userId = userId;
  const modelMgr = addWorkflowManagers(new CModelMgr());
  setModels(modelMgr);
  await modelMgr.getLoggedInUserMgr().loadLoggedInUser();
  await modelMgr.BatchRetriveList();
  const panel = new CWorkFlowPanel(new CWorkflowCtl());
  await panel.requestLists.reload();
  return panel;
}
