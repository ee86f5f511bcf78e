/** The approver's actions: approve or reject a request, or save the decision as a draft. */
import { moduleHooks } from "../../app/hook-registry.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { runSafely } from "../../core/rethrow.ts";
import { normalizeSpaces } from "../../core/text.ts";
import { collectFormToSend } from "./collect-form.ts";
import { saveUnlessConflict } from "./conflicts.ts";
import { decisionCodes, type OpenRequest } from "./open-request.ts";

/** Selects the list of approvals, also if the request was opened from a to-do. */
function showApprovalsList({ isInBackground, panel }: OpenRequest): true {
  if (!isInBackground) panel.requestLists.showList("approvals");
  return true;
}

/**
 * Returns true only after the decision has gone through; every earlier exit returns false before
 * the approvals list is touched.
 */
export async function submitDecision(open: OpenRequest): Promise<boolean> {
  const { state, forms, requestMgr, panel, typeId } = open;
  const { stId: nId } = open.request;
  const { comments: stComments, decision: nResult } = state;
  // Only a rejection needs comments. They are normalized just for this check and sent as typed.
  const isReasonMissing = nResult === decisionCodes.reject && normalizeSpaces(stComments) === "";
  // Set on each attempt, so "" also clears the mark of an earlier one. With no decision chosen it
  // becomes "decision", whatever the comments are.
  state.missingInput = nResult === null ? "decision" : isReasonMissing ? "comments" : "";
  if (nResult === null || isReasonMissing) return false;
  const filledForm = await collectFormToSend(open, "final");
  if (!filledForm) return false;
  // a step without fields has no form; its type's hooks then get the request's form
  const formForHooks = filledForm.form ?? forms.requestFormPanel.forms.at(-1);
  // Both hooks run before anything is sent, and either can stop the decision. The second one must
  // return exactly false: a hook that returns nothing lets it go on.
  if (!(await open.runRequestTypeHook("OnApprove"))) return false;
  const isApproved = nResult === decisionCodes.approve;
  const hookArgument = { cfgFormData: filledForm.read(), bIsApprove: isApproved };
  if ((await moduleHooks.getActionHook(typeId, "OnBeforeApprove")?.call(panel, hookArgument, formForHooks)) === false)
    return false;
  // Read back after the hook, which may have put another form into its argument. A changed
  // bIsApprove has no such effect, because nResult is what is sent.
  const { cfgFormData } = hookArgument;
  const sendDecision = () => requestMgr.sendDecision({ nId, nResult, stComments, cfgFormData });
  if (!(await saveUnlessConflict(open, "err.wfe.reset", stComments, cfgFormData, sendDecision))) return false;
  runSafely(() =>
    moduleHooks.getActionHook(typeId, "OnAfterApproved")?.call(panel, { bIsApprove: isApproved }, formForHooks),
  );
  void panel.checkResult(open, formForHooks);
  // The decision is final now, so its draft entry goes, and the row disappears without waiting for
  // a reload.
  panel.openRequests.decisionsSavedAsDraft.delete(nId);
  panel.requestLists.approvals.remove(nId);
  panel.requestLists.invalidate();
  CancelNotification(NotificationType.WORKFLOW);
  return showApprovalsList(open);
}

/**
 * Unlike submitDecision, this accepts a request without a decision or comments.
 */
export async function saveDecision(open: OpenRequest): Promise<boolean> {
  const { state, requestMgr, panel } = open;
  const { stId: nId } = open.request;
  const filledForm = await collectFormToSend(open, "draft");
  if (!filledForm) return false;
  const [stComments, cfgFormData] = [state.comments, filledForm.read()];
  if (!(await open.runRequestTypeHook("OnSaveApprove"))) return false;
  const sendDraft = () => requestMgr.saveDecisionDraft({ nId, stComments, cfgFormData });
  if (!(await saveUnlessConflict(open, "err.wfe.save", stComments, cfgFormData, sendDraft))) return false;
  // The draft sent to the server holds only comments and form, so the chosen decision, which may
  // be null, is remembered here.
  panel.openRequests.decisionsSavedAsDraft.set(nId, state.decision);
  panel.requestLists.approvals.invalidate();
  return showApprovalsList(open);
}
