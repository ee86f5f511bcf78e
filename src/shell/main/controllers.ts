import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CTodoTaskCtl } from "../../workflow/todo-controller.ts";
import { CMobileUserCtl } from "./user-ctl.ts";

export interface Controllers {
  readonly user: CMobileUserCtl;
  readonly todo: CTodoTaskCtl;
  readonly workflow: CWorkflowCtl;
  /** Registers the texts of to-dos, and their part of the user card. Call it after the modules' data has loaded. */
  registerTodoTextsAndTab(): void;
}

/** The order matters: a later controller may replace what an earlier one has registered. */
export function makeControllers(): Controllers {
  const userController = new CMobileUserCtl();
  const todoController = new CTodoTaskCtl();
  const workflowController = new CWorkflowCtl();
  const registerTodoTextsAndTab = () => {
    todoController.addTodoButtonToUserCard();
    userController.registerTodosAboutUsers();
    workflowController.registerRequestTodoType();
  };
  return { user: userController, todo: todoController, workflow: workflowController, registerTodoTextsAndTab };
}
