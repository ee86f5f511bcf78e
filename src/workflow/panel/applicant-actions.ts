/** The applicant's actions: save, submit or remove a request, and create a new one from a rejected one. */
import { askYesNo } from "../../app/boxes.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { withLoadMask } from "../../app/page-ui.ts";
import type { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { runSafely } from "../../core/rethrow.ts";
import type { Operation } from "../../model/service.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import { findRequestsToLink, findRequestsToRelease, releaseRequests, rememberLinks } from "../forms/request-picker.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { FormSubmission } from "../model/workflow-mgr.ts";
import { collectFormToSend } from "./collect-form.ts";
import { reopenIfStepChanged, saveUnlessConflict } from "./conflicts.ts";
import { OpenRequest } from "./open-request.ts";
import { deletedRequestErrorId } from "./request-lists.ts";

/** Reloads the lists, so that a new request is at the top. */
function refreshRequestLists({ panel, isNew, isInBackground }: OpenRequest): void {
  panel.requestLists.invalidate();
  if (isNew && !isInBackground) void panel.requestLists.requests.refresh();
}

function sendForm(open: OpenRequest, operation: string, value: FormSubmission, call: Operation<[FormSubmission]>) {
  const { cfgFormData } = value;
  return saveUnlessConflict(open, operation, cfgFormData.ReadString("", "Remarks"), cfgFormData, () => call(value));
}

/** Runs the type's hook, which links the requests to which this one refers. */
function runLinkingHook(open: OpenRequest, event: "OnSave" | "OnSubmit", { form }: FilledForm): Promise<boolean> {
  if (form) rememberLinks(form.requestPickers, open.request);
  return open.runRequestTypeHook(event);
}

/** Saves the form, and updates the links to other requests. */
async function saveDraft(open: OpenRequest, filled: FilledForm): Promise<boolean> {
  const submission = open.makeSubmission(filled);
  if (!(await sendForm(open, "err.wfe.save", submission, open.requestMgr.SaveFormDraft))) return false;
  if (filled.form) await releaseRequests(filled.form.requestPickers, open.request);
  return runLinkingHook(open, "OnSave", filled);
}

/** Saves the request and waits for its uploads. Returns false if one of them fails. */
export async function saveRequest(open: OpenRequest): Promise<boolean> {
  const uploadPromise = open.filesPanel.upload.waitForUploads();
  const filledForm = await collectFormToSend(open, "draft");
  if (!filledForm || !(await withLoadMask(open.ensureCreated())) || !(await saveDraft(open, filledForm))) return false;
  // if an upload fails, the request stays open, but the form has no unsaved input any more
  open.request.stRemarks = open.state.remarks;
  if (filledForm.form) filledForm.form.isTouched = false;
  refreshRequestLists(open);
  return withLoadMask(uploadPromise);
}

export async function submitRequest(open: OpenRequest): Promise<boolean> {
  const { requestMgr, panel } = open;
  // started before the form is collected, to notice an upload that fails meanwhile
  const uploadPromise = open.filesPanel.upload.waitForUploads();
  const filledForm = await collectFormToSend(open, "final");
  // creates a new request before waiting for its uploads, which need it
  if (!filledForm || !(await withLoadMask(open.ensureCreated()))) return false;
  if (!(await withLoadMask(uploadPromise))) return false;
  const { typeId } = open;
  const submission = open.makeSubmission(filledForm);
  const isSubmissionAllowed = await moduleHooks
    .getActionHook(typeId, "BeforeSubmit")
    ?.call(panel, submission, filledForm.form);
  if (isSubmissionAllowed === false) return false;
  // save first: if the submission fails, the stored draft must not refer to a released request
  const idsToRelease = filledForm.form ? findRequestsToRelease(filledForm.form.requestPickers, open.request) : [];
  if (idsToRelease.length > 0 && !(await saveDraft(open, filledForm))) return false;
  if (!(await runLinkingHook(open, "OnSubmit", filledForm))) return false;
  if (!(await sendForm(open, "err.wfe.reset", submission, requestMgr.SubmitWorkFlow))) return false;
  runSafely(() => moduleHooks.getActionHook(typeId, "OnAfterSubmit")?.call(panel, undefined, filledForm.form));
  void panel.checkResult(open, filledForm.form);
  refreshRequestLists(open);
  return true;
}

/** Asks before the action starts, so that closing the question without an answer changes nothing. */
export async function confirmRemoval({ request, state }: OpenRequest): Promise<boolean> {
  const textKey = "msg.wfe.remove_confirm";
  return request.stId !== "" && !state.isBusy && (await askYesNo(lpk(textKey), lpkTip(textKey)));
}

export async function removeRequest(open: OpenRequest): Promise<boolean> {
  const { stId } = open.request;
  const removalResult = await open.requestMgr.RemoveWorkFlow(stId);
  // no error if somebody else has already removed the request
  if (!removalResult.bOk && removalResult.stErrId !== deletedRequestErrorId) {
    open.reportFailure("err.wfe.reset", removalResult);
    await reopenIfStepChanged(open);
    return false;
  }
  // the request is removed, so don't show an error about its uploads
  open.pendingErrorText = "";
  // a stale list keeps its rows while the user has scrolled down, so remove this one at once
  open.panel.requestLists.requests.remove(stId);
  open.panel.requestLists.invalidate();
  return true;
}

/** Copies the values that differ between two versions of a form into a third one. */
function copyChangedValues(before: CConfig, after: CConfig, form: CConfig): void {
  for (const { stKey, stValue } of after.listValueNames())
    if (String(before.ReadRawValue(stKey, stValue)) !== String(after.ReadRawValue(stKey, stValue)))
      copyValue(after.ObtainSubkey(stKey), form.GainSubkey(stKey), stValue);
}

/**
 * Creates a new request from a rejected one, opens it, and links the two in the same action: the user can't leave the new
 * request before it is linked. If the rejected request has a successor already, that one opens.
 */
export async function createSuccessor(open: OpenRequest): Promise<boolean> {
  const { panel } = open;
  const { stId, stToken, nScheme, nSchemeType, cfgForm } = open.request;
  const loadResult = await open.requestMgr.loadRequestWithRights(stId);
  if (!loadResult.bOk) return open.reportFailure("err.wfe.reset", loadResult);
  const { stReferencedBy: successorId } = loadResult.value;
  if (successorId) {
    const { isInBackground } = open;
    panel.openRequests.replaceWithServerVersion(open, loadResult.value);
    if (!isInBackground) await panel.openOrCreateRequest(successorId);
    return false;
  }
  const request = Object.assign(new CWorkFlow(), { stToken });
  const creationResult = await models()
    .GetWorkFlowMgr()
    .copyWithCurrentRequest(request)
    .CreateWorkFlow({ nWfsID: nScheme, nFromTmpl: stId });
  if (!creationResult.bOk) return open.reportFailure("err.wfe.reset", creationResult);
  panel.requestLists.invalidate();
  const successorRequest = new OpenRequest(panel, request);
  if (open.isInBackground) successorRequest.buildForms();
  else panel.openRequests.showRequest(successorRequest);
  await panel.openRequests.runAction(successorRequest, async () => {
    const { editedForm, requestFormPanel } = successorRequest.forms;
    await editedForm?.isReadyToSave();
    const formBeforeHook = requestFormPanel.readFormInput();
    const previousRequest = { nSchemeType, nModelWfeId: stId, cfgModelForm: cfgForm.copySubtree() };
    moduleHooks.runFollowUpRequestHook(successorRequest.panel, nSchemeType, previousRequest);
    if (findRequestsToLink(editedForm?.requestPickers ?? []).length === 0) return true;
    const filledForm = await successorRequest.forms.collectEditedForm("draft");
    // saves only the link, because the form leaves out rows that are incomplete here
    const linkedForm = request.cfgForm.copySubtree();
    if (filledForm) copyChangedValues(formBeforeHook, filledForm.read(), linkedForm);
    const isSaved =
      filledForm !== null && (await saveDraft(successorRequest, { ...filledForm, read: () => linkedForm }));
    // a link that isn't saved yet counts as unsaved input
    editedForm!.isTouched = !isSaved;
    panel.requestLists.invalidate();
    return isSaved;
  });
  return true;
}
