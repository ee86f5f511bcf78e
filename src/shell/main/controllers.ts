import { CTodoTaskCtl, CWfsCtl, CWorkflowCtl } from "../../workflow/controllers.ts";

export interface Controllers {
  readonly todo: CTodoTaskCtl;
  readonly workflow: CWorkflowCtl;
  /** What is registered when the modules' data is there. */
  register(): void;
}

/** In this order: what one registers, the next may replace. */
export function makeControllers(): Controllers {
  const todo = new CTodoTaskCtl();
  new CWfsCtl();
  const workflow = new CWorkflowCtl();
  return { todo, workflow, register: () => workflow.RegistWfeTodoCauseByTrans() };
}
