/** One request in the panel: the way to it, between its views, and back. */
import { MakeSureNeedSaveConfirm, showFailure } from "../../app/boxes.ts";
import { SetAddFlag } from "../../app/context.ts";
import { mainPage } from "../../app/main-page.ts";
import { pageNav } from "../../ui/page-nav.ts";
import { type CardPanel, viewport } from "../../ui/viewport.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import { type Area, FormsPanel, loginUser } from "./forms-panel.ts";
import { OneAction } from "./one-action.ts";
import { RequestExtras } from "./request-extras.ts";
import { stepsOf } from "./request-facts.ts";

interface EditOptions {
  bIsNeedSetActive?: boolean;
  fnCustEditGoBack?: () => void;
  fnCb?: () => void;
}

const place = { title: "EditWorkFlow", query: "EditWorkFlow" };
const approvePlace = { title: "ApproveWorkFlow", query: "ApproveWorkFlow" };

export abstract class RequestPanel extends FormsPanel implements CardPanel {
  readonly name = "WorkFlowMain";
  abstract readonly component: CardPanel["component"];
  private readonly extras = new RequestExtras(this);
  readonly attachments = this.extras.attachments;
  readonly thread = this.extras.thread;
  protected readonly action = new OneAction(this.state);
  /** Each request that somebody asks to see has a number: the last one counts. */
  protected wanted = 0;
  private fnCustEditGoBack: (() => void) | null = null;
  private creating: Promise<boolean> | null = null;
  private hasLeft = false;
  /** The first attachment has made a request of it, which the lists don't have yet. */
  private isUnlisted = false;

  // ---- moving between the views ----

  /** From the main list: shows the lists, or what somebody was writing when a message covered it. */
  open(): void {
    const isUnsaved = this.isOpen && this.hasUnsavedInput;
    // a request that was opened from a to-do may still stand there
    if (!isUnsaved) this.showLists();
    viewport.show(this);
    if (!isUnsaved) return;
    this.fnCustEditGoBack = null;
    pageNav().PushState(place);
    if (this.state.card === "approve") pageNav().PushState(approvePlace);
  }

  showLists(): void {
    this.ClearEdit();
    this.state.card = "main";
  }
  ActiveMain(prepage?: string): void {
    this.showLists();
    pageNav().ReturnTo({ title: "WorkFlowMain", query: "WorkFlowMain", prepage });
  }
  ActiveEdit(): void {
    this.state.card = "edit";
    this.state.area = "info";
  }
  ActiveEditWfeReqInfo = (): void => this.showArea("info");
  ActiveWfeApprovalInfo = (): void => this.showArea("approvals");
  ActiveDiz(): void {
    this.showArea("diz");
    this.extras.loadThread();
  }
  ActiveApprove(): void {
    this.state.card = "approve";
    // a step of its own: without it the last step back would leave the page
    pageNav().PushState(approvePlace);
  }

  private showArea(area: Area): void {
    this.state.area = area;
  }

  GoBack(): void {
    if (this.state.card === "approve") {
      this.ActiveEdit();
    } else if (this.state.card === "main") {
      // a request that is still loading no longer opens
      this.wanted += 1;
      mainPage()?.ActiveMain({ stPrePage: "WorkFlowMain" });
    } else if (this.hasUnsavedInput) {
      this.askBeforeLeaving();
    } else {
      this.leaveRequest();
    }
  }

  /** A request is on the screen, or below what covers it. */
  get isOpen(): boolean {
    return this.state.card !== "main" && !this.hasLeft;
  }

  private leaveRequest(): void {
    this.hasLeft = true;
    if (this.isUnlisted) void this.lists.reload({ bShowLoadMask: false });
    const goBack = this.fnCustEditGoBack;
    this.fnCustEditGoBack = null;
    if (goBack) goBack();
    else this.showLists();
  }

  private askBeforeLeaving(): void {
    MakeSureNeedSaveConfirm({
      fnYesCb: () => void this.saveInput(),
      fnNoCb: () => this.leaveRequest(),
      // the step back has been made already
      fnStayCb: () => pageNav().PushState(place),
    });
  }

  protected abstract saveInput(): Promise<void>;

  // ---- opening a request ----

  override ClearEdit(): void {
    super.ClearEdit();
    this.action.drop();
    this.wanted += 1;
  }

  async OnEditWfe(id?: string, o: EditOptions = {}): Promise<void> {
    if (!id) {
      this.openNew();
      return;
    }
    this.wanted += 1;
    const own = this.wanted;
    // loaded and checked first: what the user sees changes only when there is something to show
    const answer = await this.mdlWorkFlow.LoadForView(id);
    if (own !== this.wanted) return;
    if (!answer.bOk) {
      showFailure("err.wfe.load", answer);
      return;
    }
    if (!(await this.isShowable(answer.value.nSchemeType)) || own !== this.wanted) return;
    this.mdlWorkFlow.SetCurWf(answer.value);
    this.showRequest(answer.value, o);
  }

  private startView(request: CWorkFlow, isNew: boolean, o: EditOptions): void {
    this.ClearEdit();
    this.iCurWf = request;
    this.creating = null;
    this.hasLeft = false;
    this.isUnlisted = false;
    SetAddFlag({ name: "bAddWorkFlow", value: isNew });
    this.fnCustEditGoBack = o.fnCustEditGoBack ?? null;
    Object.assign(this.state, {
      remarks: request.stRemarks,
      comments: "",
      missing: "",
      steps: [],
      busy: false,
      canEdit: isNew || (request.nApplicant === loginUser() && request.SelectStateIsPreparing()),
    });
    this.state.opened += 1;
    this.extras.show(this.state.canEdit);
    this.ActiveEdit();
    pageNav().PushState({ ...place, prepage: "WorkFlowMain" });
  }

  private openNew(): void {
    this.startView(this.mdlWorkFlow.GetCurWf(true), true, {});
    this.cmbScheme.ClearValue();
    this.cmbScheme.SetReadOnly(false);
  }

  protected showRequest(request: CWorkFlow, o: EditOptions): void {
    this.startView(request, false, o);
    // a request keeps the scheme under which it was created
    this.cmbScheme.SetValue({ value: request.nScheme });
    this.cmbScheme.SetReadOnly(true);
    this.StartJudgeAuth();
    this.state.steps = stepsOf(request);
    if (o.bIsNeedSetActive) viewport.show(this);
    o.fnCb?.();
  }

  // ---- a new request's place on the server ----

  protected hasScheme(): boolean {
    this.state.missing = this.cmbScheme.GetValue() === "" ? "scheme" : "";
    return this.state.missing === "";
  }

  /** A new request gets its place once, and carries its scheme from then on. */
  ensureCreated(): Promise<boolean> {
    if (this.iCurWf.stId !== "") return Promise.resolve(true);
    if (!this.hasScheme()) return Promise.resolve(false);
    // a file may be on its way to the server when the user saves
    const request = this.iCurWf;
    this.creating ??= this.create().finally(() => {
      if (request === this.iCurWf) this.creating = null;
    });
    return this.creating;
  }

  private async create(): Promise<boolean> {
    const request = this.iCurWf;
    const created = await this.mdlWorkFlow.CreateWorkFlow({ nWfsID: Number(this.cmbScheme.GetValue()) });
    // somebody has gone on to another request
    if (request !== this.iCurWf) return false;
    if (!created.bOk) {
      showFailure("err.wfe.reset", created);
      return false;
    }
    SetAddFlag({ name: "bAddWorkFlow", value: false });
    this.cmbScheme.SetReadOnly(true);
    this.isUnlisted = true;
    return true;
  }
}
