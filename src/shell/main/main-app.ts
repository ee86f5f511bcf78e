import type { UserDetailArgs } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { once } from "../../core/shared-work.ts";
import type { MessagePanelParts } from "../../messaging/create-panel.ts";
import type { IMsgIFramePanel } from "../../messaging/panel.ts";
import { type CContainerStatus, openWhenLoaded } from "../../ui/lazy-view.ts";
import { pageNav } from "../../ui/page-nav.ts";
import { viewport } from "../../ui/viewport.ts";
import { RequestLists } from "../../workflow/panel/request-lists.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import type { Controllers } from "./controllers.ts";
import { MainPanel } from "./main-list.ts";
import type { SettingPanel } from "./settings.ts";

/** What the rest of the client asks of the main page. */
export class MainApp {
  readonly iMain: MainPanel;
  /** Modules of others push the states of their pages through it. */
  readonly iPageNav = pageNav();
  pnlSetting: SettingPanel | null = null;
  pnlWorkFlow: CWorkFlowPanel | null = null;
  iMsgPnl: IMsgIFramePanel | null = null;
  private readonly workflow: CContainerStatus;
  /** They come before their panel. */
  private readonly requests = new RequestLists();
  private readonly controllers: Controllers;

  constructor(controllers: Controllers) {
    this.controllers = controllers;
    this.workflow = controllers.workflow.GetContainerStatus();
    controllers.workflow.openRequest = (id, bReturn) => this.openRequest(id, bReturn);
    this.iMain = new MainPanel({
      settings: () => this.openSettings(),
      portrait: () => this.showUser(),
      idListIMsgItem: () => this.ActiveMsgPnl(),
      idListRequestAndApproval: () => this.ActiveWorkFlowPnl(),
    });
  }

  /** What shows now shows again on the next page. */
  get canRestoreView(): boolean {
    const { active } = viewport;
    if (active === this.pnlWorkFlow) return this.pnlWorkFlow?.card !== "main";
    return active === this.iMain || (this.IsMsgPlnActive() && this.iMsgPnl?.state.card === "talk");
  }

  private openSettings(): void {
    void openWhenLoaded(import("./settings.ts"), ({ SettingPanel }) => {
      this.pnlSetting ??= new SettingPanel();
      viewport.show(this.pnlSetting);
      void this.pnlSetting.loadLanguages();
    });
  }

  ActiveMain(): void {
    viewport.show(this.iMain, "back");
  }

  // ---- messages ----

  /** Comes after the main list, or as soon as somebody asks for it; after a failure the next one asks again. */
  AdvanceLoadMsgPnl = once(async (): Promise<MessagePanelParts> => {
    const messages = (await import("./messages.ts")).loadMessages();
    this.iMsgPnl = messages.panel;
    return messages;
  });

  /** The conversations, or one of them: a user's or a group's. */
  ActiveMsgPnl(stConJId?: string): void {
    void openWhenLoaded(this.AdvanceLoadMsgPnl(), ({ ctl, panel }) => {
      ctl.GetContainerStatus().open(() => {
        if (stConJId) {
          void panel.writeTo(stConJId);
          return;
        }
        panel.showLists();
        viewport.show(panel);
      });
    });
  }

  IsMsgPlnActive = (): boolean => this.iMsgPnl !== null && viewport.active === this.iMsgPnl;
  MakeSureHideUnReadMsg = (): void => this.MarkHaveNewMsgTip(this.iMsgPnl?.mdl.HasUnreadMsgForView() ?? false);

  // ---- requests and approvals ----

  /** Their panel shows them as they come; lists that fail say so. */
  askForRequests(): void {
    void this.requests.reload({ bShowLoadMask: false });
  }

  ActiveWorkFlowPnl(): void {
    this.requests.visit();
    this.workflow.open(() => this.pnlWorkFlow!.opened.comeBack());
  }

  /** The panel may still be on its way. From a to-do back leads there again, from a notification to the panel's lists. */
  private openRequest(id: string, bReturn = false): void {
    this.workflow.open(() => {
      const before = viewport.active;
      const canReturn = bReturn && before && before !== this.pnlWorkFlow;
      const fnCustEditGoBack = canReturn ? () => viewport.show(before, "back") : undefined;
      void this.pnlWorkFlow!.OnEditWfe(id, { bIsNeedSetActive: true, fnCustEditGoBack });
    });
  }

  async AdvanceLoadWorkFlowPnl(): Promise<void> {
    try {
      const { CWorkFlowPanel } = await import("../../workflow/panel/workflow-panel.ts");
      this.pnlWorkFlow = new CWorkFlowPanel(this.controllers.workflow, this.requests);
      this.workflow.arrive();
    } catch (error) {
      this.workflow.fail(error, () => void this.AdvanceLoadWorkFlowPnl());
    }
  }

  UpdateWorkFlow(): void {
    if (this.pnlWorkFlow) this.pnlWorkFlow.UpdateWorkFlow();
    else this.renewRequests();
  }
  /** News of requests may have been lost: their lists are read anew, and what a notification has told still holds. */
  renewRequests(): void {
    this.requests.renew();
  }

  GetMyRequestDisplayCount(count: number): string {
    const most = models().GetBrowserMgr().GetDefaultItemsPerPage();
    return count >= most ? `${most}+` : String(count);
  }
  GoView(): void {}

  MarkHaveNewMsgTip(bNew: boolean): void {
    this.markRow("idListIMsgItem", bNew);
  }

  /** A dot at a row of the main list: there is something that the user hasn't seen. */
  markRow(id: string, hasNews: boolean): void {
    if (hasNews) this.iMain.state.news.add(id);
    else this.iMain.state.news.delete(id);
  }

  showTodoCount(text: string): void {
    this.iMain.state.todoCount = text;
  }

  showPortrait(address: string): void {
    this.iMain.state.portrait = address;
  }

  showUser(args: UserDetailArgs = {}): void {
    void this.controllers.user.ShowUserDetail(args);
  }
}
