import type { MainPage, UserDetailArgs } from "../../app/main-page.ts";
import { CContainerStatus } from "../../ui/container-status.ts";
import { viewport } from "../../ui/viewport.ts";
import type { Controllers } from "./controllers.ts";
import { MainPanel } from "./main-list.ts";

/** What the rest of the client asks of the main page. */
export class MainApp implements MainPage {
  readonly iMain: MainPanel;
  private readonly workflow = new CContainerStatus();

  constructor(_controllers: Controllers) {
    this.iMain = new MainPanel({
      settings: () => void this.openSettings(),
      portrait: () => this.showUser({}),
      idListIMsgItem: () => this.ActiveMsgPnl(),
      idListRequestAndApproval: () => this.ActiveWorkFlowPnl(),
    });
    this.iMain.fillRows();
  }

  private async openSettings(): Promise<void> {
    const { SettingPanel } = await import("./settings.ts");
    viewport.show(new SettingPanel(this.iMain));
  }

  ActiveMain(): void {
    viewport.show(this.iMain, "back");
  }

  ActiveMsgPnl(): void {}
  IsMsgPlnActive = (): boolean => false;

  ActiveWorkFlowPnl(): void {
    this.workflow.ChangeStatusToWaiting(() => {});
  }

  async AdvanceLoadWorkFlowPnl(): Promise<void> {}

  UpdateWorkFlow(): void {}
  MakeSureHideUnReadMsg(): void {}

  MarkHaveNewMsgTip(bNew: boolean): void {
    this.iMain.state.hasNewMessages = bNew;
  }

  showTodoCount(text: string): void {
    this.iMain.state.todoCount = text;
  }

  showUser(_args: UserDetailArgs): void {}
}
