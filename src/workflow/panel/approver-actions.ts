/** The approver's actions: approve or reject a request, or save the decision as a draft. */
import { hooks } from "../../app/hook-registry.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { runSafely } from "../../core/rethrow.ts";
import { normalizeSpaces } from "../../core/text.ts";
import { collectForm } from "./collect-form.ts";
import { saveUnlessConflict } from "./conflicts.ts";
import type { OpenRequest } from "./open-request.ts";

/** Selects the list of approvals, also if the request was opened from a to-do. */
function showApprovalsList({ isInBackground, panel }: OpenRequest): true {
  if (!isInBackground) panel.lists.show("approvals");
  return true;
}

export async function submitDecision(open: OpenRequest): Promise<boolean> {
  const { state, forms, manager, panel, type } = open;
  const { stId: nId } = open.request;
  const { comments: stComments, result: nResult } = state;
  const lacksReason = nResult === 1 && normalizeSpaces(stComments) === "";
  state.missing = nResult === null ? "result" : lacksReason ? "comments" : "";
  if (nResult === null || lacksReason) return false;
  const filled = await collectForm(open, "final");
  if (!filled) return false;
  // a step without fields has no form; its type's hooks then get the request's form
  const form = filled.form ?? forms.request.forms.at(-1);
  if (!(await open.askTypeHook("OnApprove"))) return false;
  const bIsApprove = nResult === 0;
  const value = { cfgFormData: filled.read(), bIsApprove };
  if ((await hooks.GetEventCb(type, "OnBeforeApprove")?.call(panel, value, form)) === false) return false;
  const { cfgFormData } = value;
  const send = () => manager.Approve({ nId, nResult, stComments, cfgFormData });
  if (!(await saveUnlessConflict(open, "err.wfe.reset", stComments, cfgFormData, send))) return false;
  runSafely(() => hooks.GetEventCb(type, "OnAfterApproved")?.call(panel, { bIsApprove }, form));
  void panel.notifyTypeWhenFinished(nId, type, form);
  panel.opened.savedResults.delete(nId);
  panel.lists.approvals.remove(nId);
  panel.lists.invalidate();
  CancelNotification(NotificationType.WORKFLOW);
  return showApprovalsList(open);
}

export async function saveDecision(open: OpenRequest): Promise<boolean> {
  const { state, manager, panel } = open;
  const { stId: nId } = open.request;
  const filled = await collectForm(open, "draft");
  if (!filled) return false;
  const [stComments, cfgFormData] = [state.comments, filled.read()];
  if (!(await open.askTypeHook("OnSaveApprove"))) return false;
  const send = () => manager.SaveApproveDraft({ nId, stComments, cfgFormData });
  if (!(await saveUnlessConflict(open, "err.wfe.save", stComments, cfgFormData, send))) return false;
  panel.opened.savedResults.set(nId, state.result);
  panel.lists.approvals.invalidate();
  return showApprovalsList(open);
}
