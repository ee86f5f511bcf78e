/** The applicant's actions: save, submit or remove a request, and create a new one from a rejected one. */
import { askYesNo } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { withLoadMask } from "../../app/screens.ts";
import { runSafely } from "../../core/rethrow.ts";
import type { Operation } from "../../model/service.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import { findRequestsToLink } from "../forms/request-picker.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { WfeSubmitValue } from "../model/workflow-mgr.ts";
import { collectForm } from "./collect-form.ts";
import { reopenIfMovedOn, saveUnlessConflict } from "./conflicts.ts";
import { OpenRequest } from "./open-request.ts";
import { deletedRequestError } from "./request-lists.ts";

/** Reloads the lists, so that a new request is at the top. */
function showInLists({ panel, isNew, isInBackground }: OpenRequest): void {
  panel.lists.invalidate();
  if (isNew && !isInBackground) void panel.lists.requests.refresh();
}

function send(open: OpenRequest, operation: string, value: WfeSubmitValue, call: Operation<[WfeSubmitValue]>) {
  const form = value.cfgFormData.Export();
  form.RemoveValue("", "Remarks");
  return saveUnlessConflict(open, operation, value.cfgFormData.ReadString("", "Remarks"), form, () => call(value));
}

/** Saves the form. The type's "OnSave" hook then links the requests to which this one refers. */
async function saveDraft(open: OpenRequest, filled: FilledForm): Promise<boolean> {
  const value = open.submitValue(filled);
  return (await send(open, "err.wfe.save", value, open.manager.SaveFormDraft)) && open.askTypeHook("OnSave");
}

/** Saves the request and waits for its uploads. Returns false if one of them fails. */
export async function save(open: OpenRequest): Promise<boolean> {
  const uploads = open.files.upload.whenDone();
  const filled = await collectForm(open, "draft");
  if (!filled || !(await open.ensureCreated()) || !(await saveDraft(open, filled))) return false;
  // if an upload fails, the request stays open, but the form has no unsaved input any more
  open.request.stRemarks = open.state.remarks;
  if (filled.form) filled.form.isTouched = false;
  showInLists(open);
  return withLoadMask(uploads);
}

export async function submit(open: OpenRequest): Promise<boolean> {
  const { manager, panel } = open;
  // started before the form is collected, to notice an upload that fails meanwhile
  const uploads = open.files.upload.whenDone();
  const filled = await collectForm(open, "final");
  // creates a new request before waiting for its uploads, which need it
  if (!filled || !(await open.ensureCreated())) return false;
  if (!(await withLoadMask(uploads))) return false;
  const { type } = open;
  const value = open.submitValue(filled);
  const isAllowed = await hooks.GetEventCb(type, "BeforeSubmit")?.call(panel, value, filled.form);
  if (isAllowed === false || !(await open.askTypeHook("OnSubmit"))) return false;
  if (!(await send(open, "err.wfe.reset", value, manager.SubmitWorkFlow))) return false;
  runSafely(() => hooks.GetEventCb(type, "OnAfterSubmit")?.call(panel, undefined, filled.form));
  void panel.notifyTypeWhenFinished(value.nWfID, type, filled.form);
  showInLists(open);
  return true;
}

/** Asks before the action starts, so that closing the question without an answer changes nothing. */
export async function confirmRemoval({ request, state }: OpenRequest): Promise<boolean> {
  const key = "msg.wfe.remove_confirm";
  return request.stId !== "" && !state.busy && (await askYesNo(lpk(key), lpkTip(key)));
}

export async function remove(open: OpenRequest): Promise<boolean> {
  const { stId } = open.request;
  const result = await open.manager.RemoveWorkFlow(stId);
  // no error if somebody else has already removed the request
  if (!result.bOk && result.stErrId !== deletedRequestError) {
    open.fail("err.wfe.reset", result);
    await reopenIfMovedOn(open);
    return false;
  }
  // the request is removed, so don't show an error about its uploads
  open.failure = "";
  // a stale list keeps its rows while the user has scrolled down, so remove this one at once
  open.panel.lists.requests.remove(stId);
  open.panel.lists.invalidate();
  return true;
}

/**
 * Creates a new request from a rejected one, opens it, and links the two in the same action: the user can't leave the new
 * request before it is linked.
 */
export async function createSuccessor(open: OpenRequest): Promise<boolean> {
  const { panel } = open;
  const { stId, stToken, nScheme, nSchemeType, cfgForm } = open.request;
  const request = Object.assign(new CWorkFlow(), { stToken });
  const created = await models()
    .GetWorkFlowMgr()
    .forRequest(request)
    .CreateWorkFlow({ nWfsID: nScheme, nFromTmpl: stId });
  if (!created.bOk) return open.fail("err.wfe.reset", created);
  panel.lists.invalidate();
  const successor = new OpenRequest(panel, request);
  if (open.isInBackground) successor.build();
  else panel.opened.show(successor);
  await panel.opened.run(successor, async () => {
    const { editedForm } = successor.forms;
    await editedForm?.isReadyToSave();
    const from = { nSchemeType, nModelWfeId: stId, cfgModelForm: cfgForm.Export() };
    hooks.DoEditWfeFromModelCallback(successor.panel, nSchemeType, from);
    if (findRequestsToLink(editedForm?.requestPickers ?? []).length === 0) return true;
    const filled = await successor.forms.collect("draft");
    const isStored = filled !== null && (await saveDraft(successor, filled));
    // a link that isn't saved yet counts as unsaved input
    editedForm!.isTouched = !isStored;
    panel.lists.invalidate();
    return isStored;
  });
  return true;
}
