/**
 * The requests that are open. One shows. Those that something else has covered before they were stored lie below it, and
 * come back when it is left; others have been left while the server was still at work.
 */
import { shallowReactive } from "vue";
import { askChoice, MakeSureNeedSaveConfirm } from "../../app/boxes.ts";
import { SetAddFlag } from "../../app/context.ts";
import { lpk } from "../../app/lpk.ts";
import { mainPage } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { showUploadError } from "../../attachments/file-upload.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { viewport } from "../../ui/viewport.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { KeptRequest } from "./begun-request.ts";
import { storeDecision } from "./deciding.ts";
import { renewShown } from "./elsewhere.ts";
import { save } from "./filing.ts";
import { type Action, OpenRequest, type Result } from "./open-request.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export interface EditOptions {
  bIsNeedSetActive?: boolean;
  fnCustEditGoBack?: () => void;
  fnCb?: () => void;
}
export type Card = "main" | "edit" | "approve";

export const inFront = { bIsNeedSetActive: true };

/** Some phones leave the cursor where it was when a button is tapped: what people then type would not be sent. */
const leaveBox = (): void => (document.activeElement as Partial<HTMLElement> | null)?.blur?.();

export class OpenRequests {
  readonly state: { shown: OpenRequest; isOpen: boolean };
  private readonly panel: CWorkFlowPanel;
  private readonly covered = new Set<OpenRequest>();
  private readonly left = new Set<OpenRequest>();
  /** What the page before has left: it shows when its author opens the request, or a new one. */
  readonly waiting: KeptRequest[] = [];

  /** What was chosen last stays for the next request. */
  lastResult: Result = null;
  /** By their ids: what was chosen for decisions that the server keeps. It has only their words. */
  readonly results = new Map<string, Result>();

  constructor(panel: CWorkFlowPanel) {
    this.panel = panel;
    this.state = shallowReactive({ shown: new OpenRequest(panel, new CWorkFlow()), isOpen: false });
    globalThis.document?.addEventListener("visibilitychange", () => {
      if (document.visibilityState === "visible" && this.isSeen && this.state.isOpen) void renewShown(this.state.shown);
    });
  }

  /** Another view may cover the panel. */
  get isSeen(): boolean {
    return viewport.active === this.panel;
  }

  get card(): Card {
    const { isOpen, shown } = this.state;
    if (!isOpen) return "main";
    return shown.state.isDeciding ? "approve" : "edit";
  }

  /** How many steps lie between the lists and what shows. */
  get depth(): number {
    const { isOpen, shown } = this.state;
    return isOpen ? 1 + 2 * this.covered.size + Number(shown.state.isDeciding) : 0;
  }

  /** From the lowest on; the last one shows. */
  get all(): OpenRequest[] {
    const { isOpen, shown } = this.state;
    return [...this.left, ...this.covered, ...(isOpen ? [shown] : [])];
  }

  /** The same request may have been left and opened again. */
  sameAs = (open: OpenRequest): OpenRequest[] => [
    ...new Set([open, ...this.all.filter(({ request }) => request.stId === open.request.stId)]),
  ];

  /** One that still holds what was typed, or what the server is just getting. */
  begun(id: string): OpenRequest | undefined {
    return this.all.find((open) => {
      if (open.request.stId !== id) return false;
      return open.hasUnsavedInput || (id !== "" && open.state.busy);
    });
  }

  /** The lists may show a new request before its id has come here: whoever opens it there means the one that is open. */
  async idsKnown(scheme: number): Promise<void> {
    const isMeant = ({ forms }: OpenRequest) => forms.scheme === scheme;
    await Promise.all(this.all.filter(isMeant).map(({ creating }) => creating));
  }

  takeWaiting(id: string): KeptRequest | undefined {
    const place = this.waiting.findIndex((kept) => kept.id === id);
    return place < 0 ? undefined : this.waiting.splice(place, 1)[0];
  }

  // ---- to a request ----

  show(open: OpenRequest, { bIsNeedSetActive, fnCustEditGoBack, fnCb }: EditOptions = {}): void {
    const { isOpen, shown } = this.state;
    viewport.changeWithin(this.panel);
    open.fnCustEditGoBack = fnCustEditGoBack ?? null;
    if (!isOpen || shown !== open) {
      if (isOpen) this.putAside(shown);
      this.bringUp(open);
    }
    if (bIsNeedSetActive) viewport.show(this.panel);
    cancelNavigation();
    fnCb?.();
  }

  /** Nobody comes back right to a decision: it would lie under a finger that has just decided on another request. */
  private putAside(open: OpenRequest): void {
    open.state.isDeciding = false;
    if (open.hasUnsavedInput) this.covered.add(open);
    else this.drop(open);
  }

  private forget(open: OpenRequest): void {
    this.left.delete(open);
    this.covered.delete(open);
  }

  private drop(open: OpenRequest): void {
    if (open.state.busy) this.left.add(open);
    else open.close();
  }

  private bringUp(open: OpenRequest): void {
    this.forget(open);
    // what others ask for as the current request
    SetAddFlag({ name: "bAddWorkFlow", value: open.request.stId === "" });
    models().GetWorkFlowMgr().SetCurWf(open.request);
    this.state.shown = open;
    this.state.isOpen = true;
    open.build();
  }

  // ---- and back ----

  /** To what lies below the request that shows; without that, to the lists. */
  leave(): void {
    viewport.changeWithin(this.panel);
    if (this.state.isOpen) this.drop(this.state.shown);
    const below = [...this.covered].at(-1);
    if (below) this.bringUp(below);
    else this.state.isOpen = false;
  }

  goBack(): void {
    const { shown } = this.state;
    if (this.card === "main") mainPage()?.ActiveMain();
    else if (this.card === "approve") shown.showInfo();
    else if (shown.hasUnsavedInput) this.askBeforeLeaving(shown);
    else this.stepBack(shown);
  }

  private stepBack(open: OpenRequest): void {
    open.fnCustEditGoBack?.();
    this.leave();
    if (open.request.stId !== "") void this.panel.lists.lookAt(open.request.stId);
  }

  private askBeforeLeaving(open: OpenRequest): void {
    MakeSureNeedSaveConfirm({
      fnYesCb: () => void this.act(open, open.canEdit ? save : storeDecision),
      fnNoCb: () => {
        open.questions.cancel();
        this.stepBack(open);
      },
    });
  }

  /** The panel comes from the main list: with its lists, or with what somebody was writing when a message covered it. */
  comeBack(): void {
    const { isOpen, shown } = this.state;
    if (isOpen && !shown.hasUnsavedInput) this.leave();
    viewport.show(this.panel);
    if (this.state.isOpen) for (const open of [...this.covered, this.state.shown]) open.fnCustEditGoBack = null;
  }

  decide(open: OpenRequest): void {
    cancelNavigation();
    open.state.isDeciding = true;
  }

  // ---- actions ----

  /** An action belongs to its request, from the tap to the last answer; who still looks at that goes back at its end. */
  async act(open: OpenRequest, action: Action): Promise<void> {
    if (open.state.busy) return;
    // a request that was still loading no longer takes the place of this one
    cancelNavigation();
    leaveBox();
    const isDone = await this.run(open, action);
    if ((isDone || open.isOver) && !open.isLeft) this.leave();
  }

  async run(open: OpenRequest, action: Action): Promise<boolean> {
    const isDone = await open.run(action);
    if (!open.isLeft) {
      void showUploadError(open.failure);
      return isDone;
    }
    const isAtEnd = isDone || open.isOver;
    if (isAtEnd) this.finish(open);
    if (!isAtEnd || open.failure) void this.offer(open);
    return isDone;
  }

  private finish(open: OpenRequest): void {
    open.isOver = true;
    this.forget(open);
    open.close();
  }

  /** Its row opens it too; one that the server hasn't got has none. */
  private async offer(open: OpenRequest): Promise<void> {
    const buttons = [
      { id: "ok", text: lpk("mob.Open") },
      { id: "cancel", text: lpk("mob.Later") },
    ];
    const reason = open.failure || lpk("mob.Something is missing or was refused");
    const where = open.request.stId === "" ? `\n${lpk("mob.New Request brings it back")}` : "";
    // it lies over something else, and stays until it is read
    const isWanted = (await askChoice(open.name, reason + where, buttons, false)) === "ok";
    if (isWanted && !open.isOver) {
      this.show(open, inFront);
      return;
    }
    if (open.isOver || !open.hasInput) this.finish(open);
    // what stood there no longer counts
    if (isWanted) void this.panel.OnEditWfe(open.request.stId, inFront);
  }

  /** Whoever looks at it sees it as the server has it now. */
  showAnew(open: OpenRequest, request: CWorkFlow): void {
    open.isOver = true;
    this.panel.lists.learn(request);
    if (open.isLeft) return;
    const now = new OpenRequest(this.panel, request);
    now.fnCustEditGoBack = open.fnCustEditGoBack;
    now.state.area = open.state.area;
    viewport.changeWithin(this.panel);
    this.drop(open);
    this.bringUp(now);
  }
}
