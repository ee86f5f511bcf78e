/** Data that the request view shows besides the form: approval steps, people, and available actions. */
import { ShowError, ShowNetError } from "../../app/boxes.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { withLoadMask } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import { withNumber } from "../../core/text.ts";
import type { UserSummaryRow } from "../../discussion/discuss-editor.ts";
import type { CWorkflowCtl } from "../controllers.ts";
import { describeApproverCode } from "../model/approve-path.ts";
import { type ApprovalStepRow, type CWorkFlow, requestState } from "../model/workflow.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/** The finished steps. If no approver was found for the next step, it is added with an error as its approver. */
export function approvalStepsOf(request: CWorkFlow): ApprovalStepRow[] {
  // The copy keeps the extra row out of the request's own list; without it, each call would append
  // another waiting row there.
  const approvals = [...request.iApr.gApprovals];
  // Zero means that no approver was found only while the request is submitted, so requests in
  // other states get no extra row.
  if (request.nState === requestState.submitted && request.nNextApprover === 0) {
    const approverRuleText = describeApproverCode(request.GetPendingRule());
    const none = lpk("<None>");
    const errorText = lpk("err.wf.invalid_approver");
    approvals.push(["waiting", 0, 0, request.stTimestamp, approverRuleText, none, new CConfig(), errorText, none]);
  }
  return approvals;
}

/**
 * Gives one row for each distinct person, in the order applicant, next approver, trustee, target.
 * With applicant 4, approver 9, trustee 0 and target 4 the set holds 4, 9 and 0; an id without a
 * user entity yields an empty array, which `flatMap` drops.
 */
export function involvedPeopleOf({
  nApplicant,
  nNextApprover,
  nNextTruestee,
  nTargetUID,
}: CWorkFlow): UserSummaryRow[] {
  return [...new Set([nApplicant, nNextApprover, nNextTruestee, nTargetUID])].flatMap((id) => {
    const user = models().GetUserMgr().GetUserEntityById(id);
    // Columns go by position: the id fills the first two, and five stay empty before the last two.
    return user ? [[id, id, withNumber(user.stName, user.stNumber), "", "", "", "", "", user.stSp, user.stNumber]] : [];
  });
}

/**
 * Shows an error and returns false if no installed module has the request's type, or if only the desktop version can show
 * it. Some schemes ("extensions") have forms for the desktop only.
 */
export async function ensureTypeCanBeShown(
  controller: CWorkflowCtl,
  type: number,
  isExtension = false,
): Promise<boolean> {
  const errorTitle = lpk("Error");
  // Waits for the type loading that the controller already holds, and only if the type isn't
  // registered yet.
  if (!moduleHooks.isRequestTypeRegistered(type)) await withLoadMask(controller.requestTypesLoadPromise);
  // The registry is asked again because that wait may have added the type; a second load starts
  // only if it is still absent.
  const areRequestTypesLoaded =
    moduleHooks.isRequestTypeRegistered(type) || (await withLoadMask(controller.loadMissingRequestTypes()));
  // The order matters: a type that is still unknown is a network error if loading failed, and an
  // invalid type if it succeeded. Only a registered type gets as far as the desktop check.
  if (!moduleHooks.isRequestTypeRegistered(type) && !areRequestTypesLoaded) ShowNetError();
  else if (!moduleHooks.isRequestTypeRegistered(type)) ShowError(errorTitle, lpk("err.wft.invalid"));
  else if (isExtension || !moduleHooks.hasPhoneForm(type))
    ShowError(errorTitle, lpk("Please login the desktop version to continue"));
  else return true;
  return false;
}

export interface RequestAction {
  key: string;
  run(): unknown;
}

/**
 * Builds the list for the request that is current now. Most callbacks hold the panel and not the
 * request, so a list kept after the panel has moved on would act on the other request.
 */
export function availableActionsOf(panel: CWorkFlowPanel): RequestAction[] {
  const request = panel.iCurWf;
  const isApplicant = request.nApplicant === models().getLoggedInUserMgr().GetLoginUserId();
  const actions: RequestAction[] = [];
  if (request.isDraft()) {
    // Somebody else's draft offers nothing, and the early return below keeps decisions and renewal
    // away from drafts.
    if (!isApplicant) return actions;
    actions.push({ key: "Save", run: () => panel.saveAndCloseRequest() });
    actions.push({ key: "Submit", run: () => panel.OnSubmitBtn() });
    if (request.stId !== "") actions.push({ key: "Remove", run: () => panel.RemoveWfe() });
    return actions;
  }
  if (request.canUserDecide()) {
    actions.push({ key: "Approve...", run: () => panel.showDecisionPage() });
    // Saving a decision without submitting it is offered only to somebody who may decide, and only
    // while steps are pending.
    if (request.listPendingStepRows().length > 0) {
      actions.push({ key: "Save", run: () => panel.saveDecisionDraft() });
    }
  }
  const isRejectedOrRevoked = request.isRejected() || request.isRevoked();
  const successorId = request.stReferencedBy;
  // Renewing and opening the successor exclude each other: once a rejected request has a
  // successor, its applicant gets only "Successor Process". That action isn't limited to the
  // applicant.
  if (isRejectedOrRevoked && isApplicant && !successorId) {
    actions.push({ key: "Renew from this", run: () => panel.createSuccessorRequest() });
  }
  if (successorId) actions.push({ key: "Successor Process", run: () => panel.openOrCreateRequest(successorId) });
  return actions;
}
