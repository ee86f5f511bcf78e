import type { UserDetailArgs } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { once } from "../../core/shared-work.ts";
import type { MessagePanelAndController } from "../../messaging/create-panel.ts";
import type { IMsgIFramePanel } from "../../messaging/panel.ts";
import type { CContainerStatus } from "../../ui/container-status.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import { getPageNav } from "../../ui/page-nav.ts";
import { viewport } from "../../ui/viewport.ts";
import { RequestLists } from "../../workflow/panel/request-lists.ts";
import type { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import type { Controllers } from "./controllers.ts";
import { MainPanel } from "./main-list.ts";
import type { SettingPanel } from "./settings.ts";

/** Opens the views of the main page. Code in other folders gets this object from `mainPage()`. */
export class MainApp {
  readonly mainPanel: MainPanel;
  /** Lets third-party modules add entries to the browser's history. */
  readonly iPageNav = getPageNav();
  pnlSetting: SettingPanel | null = null;
  pnlWorkFlow: CWorkFlowPanel | null = null;
  messagePanel: IMsgIFramePanel | null = null;
  private readonly requestsViewLoadingStatus: CContainerStatus;
  /** The lists of requests. They are created before the panel that shows them, so that their data can load earlier. */
  private readonly requestLists = new RequestLists();
  private readonly viewControllers: Controllers;

  constructor(viewControllers: Controllers) {
    this.viewControllers = viewControllers;
    this.requestsViewLoadingStatus = viewControllers.workflow.getRequestPanelLoadingStatus();
    viewControllers.workflow.openRequest = (id, bReturn) => this.openRequest(id, bReturn);
    this.mainPanel = new MainPanel({
      settings: () => this.openSettings(),
      portrait: () => this.showUserCard(),
      idListIMsgItem: () => this.openMessages(),
      idListRequestAndApproval: () => this.openRequestLists(),
    });
  }

  /** True if the current view opens again after a reload. */
  get canRestoreView(): boolean {
    const { active } = viewport;
    if (active === this.pnlWorkFlow) return this.pnlWorkFlow?.currentPage !== "main";
    return active === this.mainPanel || (this.isMessagePanelActive() && this.messagePanel?.state.page === "talk");
  }

  private openSettings(): void {
    void openWhenLoaded(import("./settings.ts"), ({ SettingPanel }) => {
      this.pnlSetting ??= new SettingPanel();
      viewport.show(this.pnlSetting);
      void this.pnlSetting.loadLanguages();
    });
  }

  showMainList(): void {
    viewport.show(this.mainPanel, "back");
  }

  // ---- messages ----

  /** Loads the messages panel once; after a failure, the next call retries. */
  loadMessagePanel = once(async (): Promise<MessagePanelAndController> => {
    const panelAndController = (await import("./messages.ts")).createMessagePanelWithGlobals();
    this.messagePanel = panelAndController.panel;
    return panelAndController;
  });

  /** Opens the list of conversations, or one conversation by the id of its user or group. */
  openMessages(stConJId?: string): void {
    void openWhenLoaded(this.loadMessagePanel(), ({ controller, panel }) => {
      controller.getPanelLoadingStatus().runWhenLoaded(() => {
        if (stConJId) {
          void panel.openConversationWith(stConJId);
          return;
        }
        panel.showConversationLists();
        viewport.show(panel);
      });
    });
  }

  isMessagePanelActive = (): boolean => this.messagePanel !== null && viewport.active === this.messagePanel;
  /** Shows the dot for unread messages, or hides it if there are none. */
  MakeSureHideUnReadMsg = (): void => {
    this.setMessageDot(this.messagePanel?.messageMgr.hasUnreadMessages() ?? false);
  };

  // ---- requests and approvals ----

  /** Loads the lists of requests. The panel shows failures in the lists. */
  loadRequestLists(): void {
    void this.requestLists.reload({ bShowLoadMask: false });
  }

  openRequestLists(): void {
    this.requestLists.invalidateLoadedLists();
    this.requestsViewLoadingStatus.runWhenLoaded(() => this.pnlWorkFlow!.openRequests.showPanel());
  }

  /** With `bReturn`, "back" leads to the view from which the request was opened, otherwise to the lists of requests. */
  private openRequest(id: string, bReturn = false): void {
    this.requestsViewLoadingStatus.runWhenLoaded(() => {
      const previousView = viewport.active;
      const canReturn = bReturn && previousView && previousView !== this.pnlWorkFlow;
      const onBackFromRequest = canReturn ? () => viewport.show(previousView, "back") : undefined;
      void this.pnlWorkFlow!.openOrCreateRequest(id, { bIsNeedSetActive: true, fnCustEditGoBack: onBackFromRequest });
    });
  }

  async loadRequestsPanel(): Promise<void> {
    try {
      const { CWorkFlowPanel } = await import("../../workflow/panel/workflow-panel.ts");
      this.pnlWorkFlow = new CWorkFlowPanel(this.viewControllers.workflow, this.requestLists);
      this.requestsViewLoadingStatus.finishLoading();
    } catch (error) {
      this.requestsViewLoadingStatus.markAsFailed(error, () => void this.loadRequestsPanel());
    }
  }

  onRequestsChangedOnServer(): void {
    if (this.pnlWorkFlow) this.pnlWorkFlow.onRequestsChangedOnServer();
    else this.refreshRequests();
  }
  /** Marks the lists of requests as stale, because pushed events may have been lost. */
  refreshRequests(): void {
    this.requestLists.invalidate();
  }

  GetMyRequestDisplayCount(count: number): string {
    const itemsPerPage = models().getUserSettingsMgr().GetDefaultItemsPerPage();
    return count >= itemsPerPage ? `${itemsPerPage}+` : String(count);
  }

  setMessageDot(isShown: boolean): void {
    this.setNewsDot("idListIMsgItem", isShown);
  }

  /** Shows or removes the dot for something new at a row of the main list. */
  setNewsDot(id: string, isShown: boolean): void {
    if (isShown) this.mainPanel.state.rowsWithNews.add(id);
    else this.mainPanel.state.rowsWithNews.delete(id);
  }

  showTodoCount(text: string): void {
    this.mainPanel.state.todoCount = text;
  }

  showPortrait(address: string): void {
    this.mainPanel.state.portrait = address;
  }

  showUserCard(args: UserDetailArgs = {}): void {
    void this.viewControllers.user.ShowUserDetail(args);
  }
}
