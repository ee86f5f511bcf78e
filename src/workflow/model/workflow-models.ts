/** Adds the managers of requests, to-dos and discussions to the root model manager. */
import { CDiscussMgr } from "../../discussion/discuss.ts";
import type { CModelMgr } from "../../model/model-mgr.ts";
import { CTodoMgr } from "./todo-mgr.ts";
import { CWfsMgr } from "./wfs-mgr.ts";
import { CWorkFlowMgr } from "./workflow-mgr.ts";

export interface WorkflowModels {
  GetWFSMgr(): CWfsMgr;
  GetTodoMgr(): CTodoMgr;
  GetWorkFlowMgr(): CWorkFlowMgr;
  GetDiscussMgr(): CDiscussMgr;
}

export function withWorkflowModels(root: CModelMgr): CModelMgr & WorkflowModels {
  const [schemes, todos, workflows] = [new CWfsMgr(), new CTodoMgr(), new CWorkFlowMgr()];
  const discussions = new CDiscussMgr();
  root.lists.WFS = (list) => schemes.refill(list);
  root.lists.Todo = (list) => todos.refill(list);
  return Object.assign(root, {
    GetWFSMgr: () => schemes,
    GetTodoMgr: () => todos,
    GetWorkFlowMgr: () => workflows,
    GetDiscussMgr: () => discussions,
  });
}
