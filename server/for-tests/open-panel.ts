/** Opens a user's requests panel without a page. */
import { setModels } from "../../src/app/models.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { CWorkflowCtl } from "../../src/workflow/controllers.ts";
import { addWorkflowManagers } from "../../src/workflow/model/workflow-models.ts";
import { CWorkFlowPanel } from "../../src/workflow/panel/workflow-panel.ts";
import type { InProcess } from "./in-process.ts";

export async function openPanel(server: InProcess, userId: number): Promise<CWorkFlowPanel> {
  server.userId = userId;
  const root = addWorkflowManagers(new CModelMgr());
  setModels(root);
  await root.GetAppMgr().GetSelfInfo();
  await root.BatchRetriveList();
  const panel = new CWorkFlowPanel(new CWorkflowCtl());
  await panel.requestLists.reload();
  return panel;
}
