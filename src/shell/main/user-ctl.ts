/** Opens the user card, and lets business modules add buttons to it. */

import { showDesktopVersionNeeded } from "../../app/boxes.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import type { UserDetailArgs } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { listUserDetailButtons, RegistUserDetailTopBtn } from "../../app/user-buttons.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import { viewport } from "../../ui/viewport.ts";
import type { UserDetailPanel } from "./user-detail.ts";

/**
 * One panel serves all users: the first call of ShowUserDetail creates it, and later calls refill
 * the same instance. GetUserDetailPnl therefore returns null until a card has been opened.
 */
export class CMobileUserCtl {
  private userDetailPanel: UserDetailPanel | null = null;
  RegistUserDetailTopBtn = RegistUserDetailTopBtn;
  GetUserDetailTopBtn = listUserDetailButtons;
  GetUserDetailPnl = (): UserDetailPanel | null => this.userDetailPanel;

  async ShowUserDetail(args: UserDetailArgs): Promise<void> {
    if (this.userDetailPanel) {
      this.showPanel(this.userDetailPanel, args);
      return;
    }
    await openWhenLoaded(import("./user-detail.ts"), ({ UserDetailPanel }) => {
      // Two quick taps can both wait for the import while there is no panel yet. The second one
      // must reuse the panel of the first, or two panels would each have their own state and
      // portrait upload.
      this.userDetailPanel ??= new UserDetailPanel();
      this.showPanel(this.userDetailPanel, args);
    });
  }

  private showPanel(panel: UserDetailPanel, args: UserDetailArgs): void {
    // With bOnlyActivePanel the panel returns as it was last filled, so its user, its tab and its
    // back callback stay unchanged.
    if (!args.bOnlyActivePanel) panel.showUser(args);
    viewport.show(panel, args.bOnlyActivePanel ? "back" : "forward");
  }

  registerTodosAboutUsers(): void {
    moduleHooks.addTodoEditor(2, showDesktopVersionNeeded, lpk("Edit User"));
    moduleHooks.addTodoTextHook(2, (id) => {
      const todo = models().GetTodoMgr().GetTodoById(id);
      const User = todo ? models().GetUserMgr().GetUserNameById(todo.nTarget) : "";
      return lpk("{User} just accomplished the NEI Wizard.", { User });
    });
  }
}
