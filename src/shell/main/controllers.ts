import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CTodoTaskCtl } from "../../workflow/todo-controller.ts";
import { CMobileUserCtl } from "./user-ctl.ts";

export interface Controllers {
  readonly user: CMobileUserCtl;
  readonly todo: CTodoTaskCtl;
  readonly workflow: CWorkflowCtl;
  /** What is registered when the modules' data is there. */
  register(): void;
}

/** In this order: what one registers, the next may replace. */
export function makeControllers(): Controllers {
  const user = new CMobileUserCtl();
  const todo = new CTodoTaskCtl();
  const workflow = new CWorkflowCtl();
  const register = () => {
    todo.TodoRegistUserDetailTopBtn();
    user.RegistUserTodoCauseByTrans();
    workflow.RegistWfeTodoCauseByTrans();
  };
  return { user, todo, workflow, register };
}
