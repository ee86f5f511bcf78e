/** Adds the managers of requests, to-dos and discussions to the root model manager. */
import { CDiscussMgr } from "../../discussion/discuss.ts";
import type { CModelMgr } from "../../model/model-mgr.ts";
import { CTodoMgr } from "./todo-mgr.ts";
import { CWfsMgr } from "./wfs-mgr.ts";
import { CWorkFlowMgr } from "./workflow-mgr.ts";

export interface WorkflowManagers {
  GetWFSMgr(): CWfsMgr;
  GetTodoMgr(): CTodoMgr;
  GetWorkFlowMgr(): CWorkFlowMgr;
  GetDiscussMgr(): CDiscussMgr;
}

/**
 * Adds the getters to `root` itself and returns that same object, so each call with a root
 * replaces its earlier workflow managers.
 */
export function addWorkflowManagers(root: CModelMgr): CModelMgr & WorkflowManagers {
  const [schemeMgr, todoMgr, workflowMgr] = [new CWfsMgr(), new CTodoMgr(), new CWorkFlowMgr()];
  const discussMgr = new CDiscussMgr();
  // The fillers receive the start-up lists of their tables, so this function has to run before
  // `BatchRetriveList`, or schemes and to-dos would start empty.
  root.fillersByTable.WFS = (list) => schemeMgr.readSchemes(list);
  root.fillersByTable.Todo = (list) => todoMgr.readStartUpResponse(list);
  return Object.assign(root, {
    GetWFSMgr: () => schemeMgr,
    GetTodoMgr: () => todoMgr,
    GetWorkFlowMgr: () => workflowMgr,
    GetDiscussMgr: () => discussMgr,
  });
}
