/** Opens the user card, and lets business modules add buttons to it. */
import { ShowToPcProcess } from "../../app/boxes.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import type { UserDetailArgs } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { listUserDetailButtons, RegistUserDetailTopBtn } from "../../app/user-buttons.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import { viewport } from "../../ui/viewport.ts";
import type { UserDetailPanel } from "./user-detail.ts";

export class CMobileUserCtl {
  private panel: UserDetailPanel | null = null;
  RegistUserDetailTopBtn = RegistUserDetailTopBtn;
  GetUserDetailTopBtn = listUserDetailButtons;
  GetUserDetailPnl = (): UserDetailPanel | null => this.panel;

  async ShowUserDetail(args: UserDetailArgs): Promise<void> {
    if (this.panel) {
      this.showPanel(this.panel, args);
      return;
    }
    await openWhenLoaded(import("./user-detail.ts"), ({ UserDetailPanel }) => {
      this.panel ??= new UserDetailPanel();
      this.showPanel(this.panel, args);
    });
  }

  private showPanel(panel: UserDetailPanel, args: UserDetailArgs): void {
    if (!args.bOnlyActivePanel) panel.SetValues(args);
    viewport.show(panel, args.bOnlyActivePanel ? "back" : "forward");
  }

  RegistUserTodoCauseByTrans(): void {
    moduleHooks.addTodoEditor(2, ShowToPcProcess, lpk("Edit User"));
    moduleHooks.addTodoTextHook(2, (id) => {
      const todo = models().GetTodoMgr().GetTodoById(id);
      const User = todo ? models().GetUserMgr().GetUserNameById(todo.nTarget) : "";
      return lpk("{User} just accomplished the NEI Wizard.", { User });
    });
  }
}
