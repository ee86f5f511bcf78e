/** What an approver does with a request. */
import { hooks } from "../../app/hook-registry.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { runSafely } from "../../core/rethrow.ts";
import { normalizeSpaces } from "../../core/text.ts";
import { replace } from "./elsewhere.ts";
import type { OpenRequest } from "./open-request.ts";
import { filledIn } from "./sending.ts";

/** Who was asked from elsewhere, such as their to-dos, finds there what else waits for them. */
function leadToApprovals({ isLeft, panel }: OpenRequest): true {
  if (!isLeft) panel.lists.show("approvals");
  return true;
}

/**
 * The checks run from local to remote: result and reason, form, consent, the type's own hook, then
 * the server. Any of them that fails returns false before the lists or the kept result are
 * touched.
 */
export async function decide(open: OpenRequest): Promise<boolean> {
  const { state, forms, manager, panel, type } = open;
  const { stId: nId } = open.request;
  const { comments: stComments, result: nResult } = state;
  // Only a result of 1 needs a reason, and blanks don't count as one: 1 with "  " sets `missing`
  // to "comments", while 0 with "" passes and clears it.
  const lacksReason = nResult === 1 && normalizeSpaces(stComments) === "";
  state.missing = nResult === null ? "result" : lacksReason ? "comments" : "";
  if (nResult === null || lacksReason) return false;
  const filled = await filledIn(open, "final");
  if (!filled) return false;
  // a step may ask for nothing of its own
  const form = filled.form ?? forms.request.forms.at(-1);
  if (!(await open.consent("OnApprove"))) return false;
  const bIsApprove = nResult === 0;
  const value = { cfgFormData: filled.read(), bIsApprove };
  if ((await hooks.GetEventCb(type, "OnBeforeApprove")?.call(panel, value, form)) === false) return false;
  // Read back from `value` because the hook may have put another form there. A changed
  // `bIsApprove` has no effect on what is sent, which uses `nResult`.
  const { cfgFormData } = value;
  const send = () => manager.Approve({ nId, nResult, stComments, cfgFormData });
  if (!(await replace(open, "err.wfe.reset", stComments, cfgFormData, send))) return false;
  runSafely(() => hooks.GetEventCb(type, "OnAfterApproved")?.call(panel, { bIsApprove }, form));
  void panel.tellWhenFinished(nId, type, form);
  panel.opened.results.delete(nId);
  panel.lists.approvals.remove(nId);
  panel.lists.renew();
  CancelNotification(NotificationType.WORKFLOW);
  return leadToApprovals(open);
}

/**
 * Needs neither a result nor a reason, unlike `decide`.
 */
export async function storeDecision(open: OpenRequest): Promise<boolean> {
  const { state, manager, panel } = open;
  const { stId: nId } = open.request;
  const filled = await filledIn(open, "draft");
  if (!filled) return false;
  // Taken before the wait for consent, so the comparison in `replace` and the request itself use
  // the same words.
  const [stComments, cfgFormData] = [state.comments, filled.read()];
  if (!(await open.consent("OnSaveApprove"))) return false;
  const send = () => manager.SaveApproveDraft({ nId, stComments, cfgFormData });
  if (!(await replace(open, "err.wfe.save", stComments, cfgFormData, send))) return false;
  // The draft sent to the server carries no result, so the choice is kept here by request until
  // `decide` deletes it.
  panel.opened.results.set(nId, state.result);
  panel.lists.approvals.invalidate();
  return leadToApprovals(open);
}
