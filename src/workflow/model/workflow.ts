import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import type { AttachmentRow } from "../../attachments/show-attachment.ts";
import { addAliases } from "../../core/aliases.ts";
import type { CConfig } from "../../core/config.ts";
import { computed, defineRecord, text, type ValuesOf } from "../../core/record.ts";
import { makeToken } from "../../core/text.ts";
import { CDiscuss } from "../../discussion/discuss.ts";
import { userNameOf } from "../../model/user-names.ts";
import { describeApproverCode } from "./approve-path.ts";
import { requestColumns } from "./records.ts";

/** Third-party code reads the columns by position. */
export type ApprovalStepRow = [
  ID: string,
  Approver: number,
  As_a_delegation_of: number,
  Timestamp: string,
  Caused_by: string,
  Comments: string,
  cfgApproveForm: CConfig,
  ApproverDisValue: string,
  As_a_delegation_of_DisValue: string,
];

export const requestState = { uncommitted: 1, submitted: 2, approved: 3, rejected: 4, revoked: 5 } as const;

const keyOfStep = (step: number): string => String(step).padStart(2, "0");

/** The name of the approver, with the person for whom they act as a deputy. `absent` is 0 if there is none. */
export const formatApprover = (user: number, absent: number): string =>
  absent === 0 ? userNameOf(user) : `${userNameOf(user)} (${lpk("As a delegation of:")}${userNameOf(absent)})`;

function makeApprovalRow(step: ValuesOf<typeof requestColumns>["gApprovals"][number]): ApprovalStepRow {
  const { stId, nApprover, nDelegation, stTime, stCause, stComments, cfgForm } = step;
  const approverRuleText = describeApproverCode(stCause);
  const delegatorName = nDelegation === 0 ? lpk("<None>") : userNameOf(nDelegation);
  return [
    stId,
    nApprover,
    nDelegation,
    stTime,
    approverRuleText,
    stComments,
    cfgForm,
    userNameOf(nApprover),
    delegatorName,
  ];
}

/** A request of an employee, such as a leave, with its form, approvals and attachments. */
export class CWorkFlow extends defineRecord({
  ...requestColumns,
  iDiz: computed((response) => new CDiscuss(response.getSubkeyOrEmpty("Diz"))),
  /** Sent with the create request, so that a retry after a lost response doesn't create a second one. */
  stToken: computed(makeToken),
}) {
  /** Called with the texts and the form that are sent for this request, also by third-party code. */
  onSent: (remarksOrComments: string, form: CConfig) => void = () => {};
  /** The earlier requests that are linked to this one: they were chosen in its saved form, or since it was opened. */
  readonly linkedIds = new Set<string>();

  /** A request that the server does not have yet. */
  static createFor(nApplicant: number): CWorkFlow {
    return Object.assign(new CWorkFlow(), { nApplicant });
  }

  get iApr(): { readonly gApprovals: ApprovalStepRow[]; nNextStep: number } {
    const { gApprovals, nNextStep } = this;
    return {
      // computed only when it is read, because most callers need only `nNextStep`
      get gApprovals() {
        return gApprovals.map(makeApprovalRow);
      },
      nNextStep,
    };
  }

  isDraft = (): boolean => this.nState === requestState.uncommitted;
  isApproved = (): boolean => this.nState === requestState.approved;
  isRejected = (): boolean => this.nState === requestState.rejected;
  isRevoked = (): boolean => this.nState === requestState.revoked;
  canUserDecide = (): boolean => this.bCanManage;
  canUserSeeApprovals = (): boolean => this.bCanRead;
  canBeDiscussed = (): boolean => this.bDizEnabled;

  /**
   * The state of a finished approval step. It is null if it isn't certain: the approver may have sent the request back to an
   * earlier step or to its applicant.
   */
  stateOfStep([id]: ApprovalStepRow): number | null {
    const isLastStep = id === this.gApprovals.at(-1)?.stId;
    if (isLastStep && this.isRejected()) return requestState.rejected;
    return (isLastStep && this.isApproved()) || this.wasNeverSentBack ? requestState.approved : null;
  }

  /** True if the finished steps follow each other as in the scheme, which may skip some, up to the pending step. */
  private get wasNeverSentBack(): boolean {
    const schemeSteps = this.cfgScheme.getSubkeyOrEmpty("Approver Path");
    const stepKeys = schemeSteps.listSubkeyNames(false).sort();
    const approverCodes = stepKeys.map((key) => text.readAt(schemeSteps, key, "Def."));
    let step = -1;
    const isInOrder = this.gApprovals.every(({ stCause }) => {
      step = approverCodes.indexOf(stCause, step + 1);
      return step >= 0;
    });
    return isInOrder && !this.isDraft() && (this.isApproved() || this.isRejected() || step < this.nNextStep);
  }

  getRequestForm(): CConfig {
    return this.cfgForm;
  }

  getFinishedSteps(): ApprovalStepRow[] {
    return this.iApr.gApprovals;
  }

  /** The pending step with its form, in which the approver has perhaps saved a draft. Empty if the step has no form. */
  listPendingStepRows(): ApprovalStepRow[] {
    const pendingStepForm = this.getPendingStepTree("Step Fields").copySubtree();
    // some types define their fields in the scheme's options: a hook adds these to the form
    const nextStepNumber = this.nNextStep + 1;
    const hookArgument = { cfgForm: pendingStepForm, cfgScheme: this.cfgScheme, nUseNextStep: nextStepNumber };
    moduleHooks.runApproveFormHook(this.nSchemeType, hookArgument);
    if (pendingStepForm.IsEmpty()) return [];
    pendingStepForm.Import("", this.cfgDraftForm);
    return [["0", 0, 0, "", "", "", pendingStepForm, "", ""]];
  }

  /** True if the approver has saved values for the pending step. */
  HasApproveDraft(): boolean {
    return !this.cfgDraftForm.IsEmpty();
  }

  getDefaultComments(step: number): string {
    return text.readAt(this.cfgScheme, "Default Comments", keyOfStep(step - 1));
  }
  getDraftComments(): string {
    return this.stDraftComments;
  }

  GetAttInfo(): AttachmentRow[] {
    return this.iAttInfo.GetAttInfo();
  }

  getAdditionalFieldDefinitions(): CConfig {
    return this.cfgScheme.getSubkeyOrEmpty("Additional Fields");
  }
  getFieldDefinitionsOfPendingStep(): CConfig {
    return this.getPendingStepTree("Step Fields").getSubkeyOrEmpty("Additional Fields");
  }

  /** The code of the rule that determines the approver of the pending step. */
  GetPendingRule(): string {
    return text.readAt(this.getPendingStepTree("Approver Path"), "", "Def.");
  }

  private getPendingStepTree(part: string): CConfig {
    return this.cfgScheme.getSubkeyOrEmpty(part).getSubkeyOrEmpty(keyOfStep(this.nNextStep));
  }
}

addAliases(CWorkFlow, {
  SelectStateIsPreparing: "isDraft",
  SelectStateIsApproved: "isApproved",
  SelectStateIsRejected: "isRejected",
  SelectStateIsRevoke: "isRevoked",
  SelectStateCanManage: "canUserDecide",
  SelectStateCanRead: "canUserSeeApprovals",
  DizCanEnable: "canBeDiscussed",
  GetRequestFormInfo: "getRequestForm",
  GetSelWorkFlowFinishApproveForm: "getFinishedSteps",
  GetSelWorkFlowApproveWfsTypeCol: "listPendingStepRows",
  GetSelWorkFlowApproveDefaultsComments: "getDefaultComments",
  GetApproveDraftComments: "getDraftComments",
  GetSelWorkFlowRequestWfsAdditionalFields: "getAdditionalFieldDefinitions",
  GetSelWorkFlowApproveWfsAdditionalFields: "getFieldDefinitionsOfPendingStep",
});
