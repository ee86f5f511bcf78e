/**
 * Restores requests with unsaved input after a reload: when the page starts, or when the user opens such a request. Only
 * interrupted uploads are sent to the server; everything else waits until the user saves.
 */
import { startNavigation } from "../../ui/pending-navigation.ts";
import { inputToRestore } from "../forms/form-input.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { createSuccessor } from "./applicant-actions.ts";
import { resolveConflict, wasAlreadySaved } from "./conflicts.ts";
import { OpenRequest } from "./open-request.ts";
import { type EditOptions, inFront } from "./open-requests.ts";
import { deletedRequestError } from "./request-lists.ts";
import type { Input, UnsavedRequest } from "./unsaved-request.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/** Opens a request, restores its unsaved input, and resumes its uploads. */
export async function openWithUnsavedInput(
  { opened }: CWorkFlowPanel,
  open: OpenRequest,
  o: EditOptions,
): Promise<void> {
  const { request, isNew, schemeName } = open;
  const saved = open.hasInput ? undefined : opened.unopened.find(({ id }) => id === request.stId);
  const stillApplies = async ({ over, words: remarksOrComments }: Input) => {
    // earlier versions of the client saved only the `step` of the known versions
    const knownVersions = { ...open.knownVersions, ...over };
    if (saved!.isSent && wasAlreadySaved(request, knownVersions)) return false;
    return resolveConflict(request, { name: schemeName, remarksOrComments, knownVersions });
  };
  const keepsInput = saved?.input && (isNew || (await stillApplies(saved.input)));
  if (saved && keepsInput === undefined) return;
  // Reuse the token only if something was sent: the server then returns the request that it has made. Otherwise a
  // duplicated tab, which has the same unsaved input, would get the same request.
  if (saved?.isSent) {
    request.stToken = saved.token;
    open.mayExistOnServer = isNew;
  }
  if (saved && !saved.isRenewed) opened.takeUnopened(saved.id);
  const input = keepsInput ? saved?.input : null;
  if (input?.form) inputToRestore.set(request, input.form);
  opened.show(open, o);
  if (saved && input) restoreInput(open, saved, input);
  open.files.upload.resume(saved?.files);
}

function restoreInput(
  { isNew, canEdit, forms, state }: OpenRequest,
  { scheme, result }: UnsavedRequest,
  { words }: Input,
): void {
  state[canEdit ? "remarks" : "comments"] = words;
  state.decision = result;
  if (!isNew || scheme === 0) return;
  forms.cmbScheme.SetValue({ value: scheme });
  // the user may be doing something else, so load the form in the background
  void forms.chooseScheme({ bShowLoadMask: false });
}

// ---- when the page starts ----

const withoutLoadMask = { bShowLoadMask: false };

/** Looks for a new request that the server created before the reload: the same token returns it. */
async function findCreatedRequest({ mdlWorkFlow, lists }: CWorkFlowPanel, saved: UnsavedRequest): Promise<void> {
  if (saved.id !== "" || !saved.isSent) return;
  const request = Object.assign(new CWorkFlow(), { stToken: saved.token });
  const result = await mdlWorkFlow
    .withCurrentRequest(request)
    .CreateWorkFlow({ nWfsID: saved.scheme, ...withoutLoadMask });
  if (!result.bOk) return;
  saved.id = request.stId;
  lists.invalidate();
}

/** Loads a request. After a failure its unsaved input waits until the user opens it, unless the request was deleted. */
async function read({ mdlWorkFlow, opened }: CWorkFlowPanel, id: string): Promise<CWorkFlow | null> {
  const result = await mdlWorkFlow.loadWithRights(id, withoutLoadMask);
  if (result.bOk) return result.value;
  if (result.stErrId === deletedRequestError) opened.takeUnopened(id);
  return null;
}

/**
 * Finishes "Renew from this", which the reload interrupted. It does so even if the user is doing something else, because the
 * new request must be linked to the rejected one before it can be submitted. The token prevents a second new request.
 */
async function finishSuccessor(
  panel: CWorkFlowPanel,
  { id, token }: UnsavedRequest,
  isLatest: () => boolean,
): Promise<void> {
  const request = await read(panel, id);
  if (!request) return;
  if (!request.stReferencedBy) {
    const open = new OpenRequest(panel, Object.assign(request, { stToken: token }));
    if (isLatest()) panel.opened.show(open, inFront);
    await panel.opened.run(open, createSuccessor);
  }
  panel.opened.takeUnopened(id);
}

/** Opens a request and restores its unsaved input. Returns true if the request is then on the screen. */
async function restoreRequest(panel: CWorkFlowPanel, saved: UnsavedRequest, isLatest: () => boolean): Promise<boolean> {
  const { id, area, isDeciding, result } = saved;
  if (id === "") {
    await panel.OnEditWfe("", inFront);
  } else {
    const request = await read(panel, id);
    if (!request || !isLatest()) return false;
    await panel.view(request, inFront, isLatest);
  }
  // the user may have closed the question about a conflict: the input stays saved
  if (panel.card === "main" || panel.iCurWf.stId !== id || panel.opened.unopened.includes(saved)) return false;
  if (area === "diz") panel.ActiveDiz();
  if (result !== null) panel.shown.setDecision(result);
  if (isDeciding && panel.iCurWf.SelectStateCanManage()) panel.ActiveApprove();
  return true;
}

/**
 * Restores all requests with unsaved input. Opens no more of them after the user has done something else; the returned
 * function then returns false.
 */
export async function restoreRequests(panel: CWorkFlowPanel, isLatestAtStart: () => boolean): Promise<() => boolean> {
  const all = [...panel.opened.unopened];
  let isLatest = isLatestAtStart;
  await Promise.all(all.map((saved) => findCreatedRequest(panel, saved)));
  for (const saved of all) {
    if (saved.isRenewed) await finishSuccessor(panel, saved, isLatest);
    else if (isLatest() && (await restoreRequest(panel, saved, isLatest))) isLatest = startNavigation();
  }
  // requests without unsaved input needn't be restored later
  for (const { id, input, isRenewed } of all) if (!input && !isRenewed) panel.opened.takeUnopened(id);
  return isLatest;
}
