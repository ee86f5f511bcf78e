import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { CWfsCtl, CWorkflowCtl } from "../../workflow/controllers.ts";
import TodoListView from "../../workflow/TodoListView.vue";
import { CTodoTaskCtl } from "../../workflow/todo-controller.ts";
import { CMobileUserCtl } from "./user-ctl.ts";

export interface Controllers {
  readonly user: CMobileUserCtl;
  readonly todo: CTodoTaskCtl;
  readonly schemes: CWfsCtl;
  readonly workflow: CWorkflowCtl;
  /** What is registered when the modules' data is there. */
  register(): void;
}

/** In this order: what one registers, the next may replace. */
export function makeControllers(): Controllers {
  const user = new CMobileUserCtl();
  const todo = new CTodoTaskCtl();
  const schemes = new CWfsCtl();
  const workflow = new CWorkflowCtl();
  const register = () => {
    if (models().GetAppMgr().CanShowWin("#todo.")) {
      user.RegistUserDetailTopBtn({
        nTag: 2000,
        text: lpk("mob.Todo"),
        component: TodoListView,
        props: { todos: todo },
        isUrgent: () => models().GetTodoMgr().GetTodoTaskCount() > 0,
      });
    }
    user.RegistUserTodoCauseByTrans();
    workflow.RegistWfeTodoCauseByTrans();
  };
  return { user, todo, schemes, workflow, register };
}
