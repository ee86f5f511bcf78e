/** What an approver does with a request. */
import { hooks } from "../../app/hook-registry.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { guarded } from "../../core/rethrow.ts";
import { contentOf, replace } from "./elsewhere.ts";
import type { OpenRequest } from "./open-request.ts";
import { filledIn } from "./sending.ts";

/** Who was asked from elsewhere, such as their to-dos, finds there what else waits for them. */
function leadToApprovals({ isLeft, panel }: OpenRequest): true {
  if (!isLeft) panel.lists.show("approvals");
  return true;
}

export async function decide(open: OpenRequest): Promise<boolean> {
  const { state, forms, manager, panel, type } = open;
  const { stId: nId, iApr } = open.request;
  const { comments: stComments, result: nResult } = state;
  if (nResult === null) state.missing = "result";
  else state.missing = nResult === 1 && stComments === "" ? "comments" : "";
  if (nResult === null || state.missing) return false;
  const filled = await filledIn(open, "final");
  if (!filled) return false;
  // a step may ask for nothing of its own
  const form = filled.form ?? forms.request.forms.at(-1);
  if (!(await open.consent("OnApprove"))) return false;
  const bIsApprove = nResult === 0;
  const value = { cfgFormData: filled.read(), bIsApprove };
  if ((await hooks.GetEventCb(type, "OnBeforeApprove")?.call(panel, value, form)) === false) return false;
  const { cfgFormData } = value;
  const decision = { nId, nStep: iApr.nNextStep, nResult, stComments, cfgFormData };
  const sent = contentOf(stComments, cfgFormData);
  if (!(await replace(open, "err.wfe.reset", sent, () => manager.Approve(decision)))) return false;
  guarded(() => hooks.GetEventCb(type, "OnAfterApproved")?.call(panel, { bIsApprove }, form));
  void panel.tellWhenFinished(nId, type, form);
  panel.opened.results.delete(nId);
  panel.lists.approvals.remove(nId);
  panel.lists.renew();
  CancelNotification(NotificationType.WORKFLOW);
  return leadToApprovals(open);
}

export async function storeDecision(open: OpenRequest): Promise<boolean> {
  const { state, manager, panel } = open;
  const { stId: nId, iApr } = open.request;
  const filled = await filledIn(open, "draft");
  if (!filled) return false;
  const record = { nId, nStep: iApr.nNextStep, stComments: state.comments, cfgFormData: filled.read() };
  if (!(await open.consent("OnSaveApprove"))) return false;
  const sent = contentOf(record.stComments, record.cfgFormData);
  if (!(await replace(open, "err.wfe.save", sent, () => manager.SaveApproveDraft(record)))) return false;
  panel.opened.results.set(nId, state.result);
  panel.lists.approvals.renew();
  return leadToApprovals(open);
}
