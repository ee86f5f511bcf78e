/**
 * All open requests. One is on the screen. Requests with unsaved input that the user has left by opening another one are
 * suspended, and show again when that one is closed. Requests that were closed while an action was running stay until it ends.
 */
import { shallowReactive } from "vue";
import { askChoice, askToSaveChanges } from "../../app/boxes.ts";
import { setFlag } from "../../app/context.ts";
import { lpk } from "../../app/lpk.ts";
import { mainPage } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { showUploadError } from "../../attachments/file-upload.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { viewport } from "../../ui/viewport.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { saveRequest } from "./applicant-actions.ts";
import { saveDecision } from "./approver-actions.ts";
import { refreshRequest } from "./conflicts.ts";
import { type ActionOnOpenRequest, type Decision, OpenRequest } from "./open-request.ts";
import type { UnsavedRequest } from "./unsaved-request.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export interface OpenRequestOptions {
  bIsNeedSetActive?: boolean;
  fnCustEditGoBack?: () => void;
  fnCb?: () => void;
}
export type PanelPage = "main" | "edit" | "approve";

export const bringToFrontOptions = { bIsNeedSetActive: true };

/** On some phones a tap on a button doesn't take the focus from a text field, and text typed after it would get lost. */
const removeFocusFromTextField = (): void => (document.activeElement as Partial<HTMLElement> | null)?.blur?.();

export class OpenRequests {
  readonly state: { shownRequest: OpenRequest; isOpen: boolean };
  private readonly panel: CWorkFlowPanel;
  private readonly unsavedRequestsBehindShownOne = new Set<OpenRequest>();
  private readonly closedBusyRequests = new Set<OpenRequest>();
  /** Requests with unsaved input from before a reload that haven't been opened again yet. */
  readonly unopenedRequests: UnsavedRequest[] = [];

  /** The last choice on the decision page, preselected for the next request. */
  lastDecision: Decision = null;
  /** The choices of saved decisions by request id, because the server keeps only the comments. */
  readonly decisionsSavedAsDraft = new Map<string, Decision>();

  constructor(panel: CWorkFlowPanel) {
    this.panel = panel;
    this.state = shallowReactive({ shownRequest: new OpenRequest(panel, new CWorkFlow()), isOpen: false });
    globalThis.document?.addEventListener("visibilitychange", () => {
      if (document.visibilityState === "visible" && this.isPanelActive && this.state.isOpen)
        void refreshRequest(this.state.shownRequest);
    });
  }

  get isPanelActive(): boolean {
    return viewport.active === this.panel;
  }

  get currentPage(): PanelPage {
    const { isOpen, shownRequest } = this.state;
    if (!isOpen) return "main";
    return shownRequest.state.isDeciding ? "approve" : "edit";
  }

  /** Number of "back" steps from the current page to the lists. */
  get depth(): number {
    const { isOpen, shownRequest } = this.state;
    return isOpen ? 1 + 2 * this.unsavedRequestsBehindShownOne.size + Number(shownRequest.state.isDeciding) : 0;
  }

  /** All open requests. The one on the screen comes last. */
  get all(): OpenRequest[] {
    const { isOpen, shownRequest } = this.state;
    return [...this.closedBusyRequests, ...this.unsavedRequestsBehindShownOne, ...(isOpen ? [shownRequest] : [])];
  }

  /** All copies of a request: it may have been closed while an action was running, and opened again. */
  listOpenCopiesOf = (open: OpenRequest): OpenRequest[] => [
    ...new Set([open, ...this.all.filter(({ request }) => request.stId === open.request.stId)]),
  ];

  /** Finds an open copy of a request that has unsaved input or is just being saved. */
  findUnsavedOrBusy(id: string): OpenRequest | undefined {
    return this.all.find((open) => {
      if (open.request.stId !== id) return false;
      return open.hasUnsavedInput || (id !== "" && open.state.isBusy);
    });
  }

  /** Waits for running create requests, so that a new request that the list already shows isn't opened twice. */
  async waitForCreation(scheme: number): Promise<void> {
    const hasSameScheme = ({ forms }: OpenRequest) => forms.schemeId === scheme;
    await Promise.all(this.all.filter(hasSameScheme).map(({ pendingCreation }) => pendingCreation));
  }

  takeUnopenedRequest(id: string): UnsavedRequest | undefined {
    const indexOfUnopenedRequest = this.unopenedRequests.findIndex((saved) => saved.id === id);
    return indexOfUnopenedRequest < 0 ? undefined : this.unopenedRequests.splice(indexOfUnopenedRequest, 1)[0];
  }

  // ---- opening ----

  showRequest(open: OpenRequest, { bIsNeedSetActive, fnCustEditGoBack, fnCb }: OpenRequestOptions = {}): void {
    const { isOpen, shownRequest } = this.state;
    viewport.closeMenusOf(this.panel);
    open.onLeave = fnCustEditGoBack ?? null;
    if (!isOpen || shownRequest !== open) {
      if (isOpen) this.suspendOrClose(shownRequest);
      this.activateRequest(open);
    }
    if (bIsNeedSetActive) viewport.show(this.panel);
    cancelNavigation();
    fnCb?.();
  }

  /**
   * Closes the request, or keeps it if it has unsaved input. Its decision page doesn't show again: it would appear right after
   * a tap on "OK" for another request, and a second tap would submit this decision, too.
   */
  private suspendOrClose(open: OpenRequest): void {
    open.state.isDeciding = false;
    if (open.hasUnsavedInput) this.unsavedRequestsBehindShownOne.add(open);
    else this.closeRequest(open);
  }

  private removeFromHiddenRequests(open: OpenRequest): void {
    this.closedBusyRequests.delete(open);
    this.unsavedRequestsBehindShownOne.delete(open);
  }

  private closeRequest(open: OpenRequest): void {
    if (open.state.isBusy) this.closedBusyRequests.add(open);
    else open.clearForms();
  }

  private activateRequest(open: OpenRequest): void {
    this.removeFromHiddenRequests(open);
    // third-party code finds the request on the screen as the current one
    setFlag({ name: "bAddWorkFlow", value: open.request.stId === "" });
    models().GetWorkFlowMgr().setCurrentRequest(open.request);
    this.state.shownRequest = open;
    this.state.isOpen = true;
    open.buildForms();
  }

  // ---- closing ----

  /** Closes the request on the screen, and shows the last suspended one or the lists. */
  closeShownRequest(): void {
    viewport.closeMenusOf(this.panel);
    if (this.state.isOpen) this.closeRequest(this.state.shownRequest);
    const requestBehindShownOne = [...this.unsavedRequestsBehindShownOne].at(-1);
    if (requestBehindShownOne) this.activateRequest(requestBehindShownOne);
    else this.state.isOpen = false;
  }

  goBack(): void {
    const { shownRequest } = this.state;
    if (this.currentPage === "main") mainPage()?.showMainList();
    else if (this.currentPage === "approve") shownRequest.showInfoTab();
    else if (shownRequest.hasUnsavedInput) this.askBeforeLeaving(shownRequest);
    else this.closeRequestAndRefreshRow(shownRequest);
  }

  private closeRequestAndRefreshRow(open: OpenRequest): void {
    open.onLeave?.();
    this.closeShownRequest();
    if (open.request.stId !== "") void this.panel.requestLists.refreshRow(open.request.stId);
  }

  private askBeforeLeaving(open: OpenRequest): void {
    askToSaveChanges({
      fnYesCb: () => void this.runActionAndClose(open, open.canEdit ? saveRequest : saveDecision),
      fnNoCb: () => {
        open.latestHookCallTracker.cancel();
        this.closeRequestAndRefreshRow(open);
      },
    });
  }

  /** Called when the user opens the panel from the main list. Shows the lists, or the request that has unsaved input. */
  showPanel(): void {
    const { isOpen, shownRequest } = this.state;
    if (isOpen && !shownRequest.hasUnsavedInput) this.closeShownRequest();
    viewport.show(this.panel);
    if (this.state.isOpen)
      for (const openedRequest of [...this.unsavedRequestsBehindShownOne, this.state.shownRequest])
        openedRequest.onLeave = null;
  }

  showDecisionPage(open: OpenRequest): void {
    cancelNavigation();
    open.state.isDeciding = true;
  }

  // ---- actions ----

  /** Runs an action, and closes the request if it succeeds and is still on the screen. */
  async runActionAndClose(open: OpenRequest, action: ActionOnOpenRequest): Promise<void> {
    if (open.state.isBusy) return;
    // another request that is still loading must not open over this one
    cancelNavigation();
    removeFocusFromTextField();
    const hasSucceeded = await this.runAction(open, action);
    if ((hasSucceeded || open.isNoLongerUsable) && !open.isInBackground) this.closeShownRequest();
  }

  async runAction(open: OpenRequest, action: ActionOnOpenRequest): Promise<boolean> {
    const hasSucceeded = await open.runAction(action);
    if (!open.isInBackground) {
      void showUploadError(open.pendingErrorText);
      return hasSucceeded;
    }
    const isFinished = hasSucceeded || open.isNoLongerUsable;
    if (isFinished) this.discardRequest(open);
    if (!isFinished || open.pendingErrorText) void this.offerToOpenRequest(open);
    return hasSucceeded;
  }

  private discardRequest(open: OpenRequest): void {
    open.isNoLongerUsable = true;
    this.removeFromHiddenRequests(open);
    open.clearForms();
  }

  /** The server has reported success, but the request hasn't changed. */
  reportIgnoredAction(open: OpenRequest): void {
    open.isNoLongerUsable = true;
    open.pendingErrorText = lpk("mob.Nothing was stored");
    void this.offerToOpenRequest(open);
  }

  /** An action has failed in the background: asks whether to open the request. */
  private async offerToOpenRequest(open: OpenRequest): Promise<void> {
    const buttons = [
      { id: "ok", text: lpk("mob.Open") },
      { id: "cancel", text: lpk("mob.Later") },
    ];
    const reasonText = open.pendingErrorText || lpk("mob.Something is missing or was refused");
    const hintText = open.request.stId === "" ? `\n${lpk("mob.New Request brings it back")}` : "";
    // the box stays open when the user navigates, because it isn't about the current view
    const wantsToOpen = (await askChoice(open.schemeName, reasonText + hintText, buttons, false)) === "ok";
    if (wantsToOpen && !open.isNoLongerUsable) {
      this.showRequest(open, bringToFrontOptions);
      return;
    }
    if (open.isNoLongerUsable || !open.hasInput) this.discardRequest(open);
    // this copy is obsolete, so load the request again
    if (wantsToOpen) void this.panel.openOrCreateRequest(open.request.stId, bringToFrontOptions);
  }

  /** Replaces the open copy with the version that was just loaded from the server. */
  replaceWithServerVersion(open: OpenRequest, request: CWorkFlow): void {
    open.isNoLongerUsable = true;
    this.panel.requestLists.updateRow(request);
    if (open.isInBackground) return;
    const replacement = new OpenRequest(this.panel, request);
    replacement.onLeave = open.onLeave;
    replacement.state.tab = open.state.tab;
    viewport.closeMenusOf(this.panel);
    this.closeRequest(open);
    this.activateRequest(replacement);
  }
}
