/**
 * Restores requests with unsaved input after a reload: when the page starts, or when the user opens such a request. Only
 * interrupted uploads are sent to the server; everything else waits until the user saves.
 */
import { startNavigation } from "../../ui/pending-navigation.ts";
import { inputToRestoreByRequest } from "../forms/form-input.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { createSuccessor } from "./applicant-actions.ts";
import { discardInputOfDeletedRequest, resolveConflict, wasAlreadySaved } from "./conflicts.ts";
import { OpenRequest } from "./open-request.ts";
import { bringToFrontOptions, type OpenRequestOptions } from "./open-requests.ts";
import { deletedRequestErrorId } from "./request-lists.ts";
import type { UnsavedRequest, UnsavedRequestInput } from "./unsaved-request.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/** Opens a request, restores its unsaved input, and resumes its uploads. */
export async function openWithUnsavedInput(
  { openRequests }: CWorkFlowPanel,
  open: OpenRequest,
  options: OpenRequestOptions,
): Promise<void> {
  const { request, isNew, schemeName } = open;
  const unsavedRequest = open.hasInput
    ? undefined
    : openRequests.unopenedRequests.find(({ id }) => id === request.stId);
  const checkInputStillApplies = async ({ over, words: remarksOrComments }: UnsavedRequestInput) => {
    // earlier versions of the client saved only the `step` of the known versions
    const knownRequestVersions = { ...open.knownRequestVersions, ...over };
    if (unsavedRequest!.isSent && wasAlreadySaved(request, knownRequestVersions)) return false;
    return resolveConflict(request, { schemeName, remarksOrComments, knownRequestVersions });
  };
  const wantsToKeepInput = unsavedRequest?.input && (isNew || (await checkInputStillApplies(unsavedRequest.input)));
  if (unsavedRequest && wantsToKeepInput === undefined) return;
  // Reuse the token only if something was sent: the server then returns the request that it has made. Otherwise a
  // duplicated tab, which has the same unsaved input, would get the same request.
  if (unsavedRequest?.isSent) {
    request.stToken = unsavedRequest.token;
    open.mayExistOnServer = isNew;
  }
  if (unsavedRequest && !unsavedRequest.isRenewed) openRequests.takeUnopenedRequest(unsavedRequest.id);
  const inputToRestore = wantsToKeepInput ? unsavedRequest?.input : null;
  if (inputToRestore?.form) inputToRestoreByRequest.set(request, inputToRestore.form);
  for (const id of inputToRestore?.linked ?? []) request.linkedIds.add(id);
  openRequests.showRequest(open, options);
  if (unsavedRequest && inputToRestore) restoreInput(open, unsavedRequest, inputToRestore);
  open.filesPanel.upload.resumeUploads(unsavedRequest?.files);
}

function restoreInput(
  { isNew, canEdit, forms, state }: OpenRequest,
  { scheme, result }: UnsavedRequest,
  { words }: UnsavedRequestInput,
): void {
  state[canEdit ? "remarks" : "comments"] = words;
  state.decision = result;
  if (!isNew || scheme === 0) return;
  forms.cmbScheme.SetValue({ value: scheme });
  // the user may be doing something else, so load the form in the background
  void forms.applyChosenScheme({ bShowLoadMask: false });
}

// ---- when the page starts ----

const optionsWithoutLoadMask = { bShowLoadMask: false };

/** Looks for a new request that the server created before the reload: the same token returns it. */
async function setIdIfCreated(
  { requestMgr, requestLists }: CWorkFlowPanel,
  unsavedRequest: UnsavedRequest,
): Promise<void> {
  if (unsavedRequest.id !== "" || !unsavedRequest.isSent) return;
  const request = Object.assign(new CWorkFlow(), { stToken: unsavedRequest.token });
  const creationResult = await requestMgr
    .copyWithCurrentRequest(request)
    .CreateWorkFlow({ nWfsID: unsavedRequest.scheme, ...optionsWithoutLoadMask });
  if (!creationResult.bOk) return;
  unsavedRequest.id = request.stId;
  requestLists.invalidate();
}

/** Loads a request. After a failure its unsaved input waits until the user opens it, unless the request was deleted. */
async function loadRequest(panel: CWorkFlowPanel, id: string): Promise<CWorkFlow | null> {
  const loadResult = await panel.requestMgr.loadRequestWithRights(id, optionsWithoutLoadMask);
  if (loadResult.bOk) return loadResult.value;
  if (loadResult.stErrId === deletedRequestErrorId) discardInputOfDeletedRequest(panel, id);
  return null;
}

/**
 * Finishes "Renew from this", which the reload interrupted. It does so even if the user is doing something else, because the
 * new request must be linked to the rejected one before it can be submitted. The token prevents a second new request.
 */
async function finishCreatingSuccessorRequest(
  panel: CWorkFlowPanel,
  { id, token }: UnsavedRequest,
  isLatest: () => boolean,
): Promise<void> {
  const request = await loadRequest(panel, id);
  if (!request) return;
  if (!request.stReferencedBy) {
    const openedRequest = new OpenRequest(panel, Object.assign(request, { stToken: token }));
    if (isLatest()) panel.openRequests.showRequest(openedRequest, bringToFrontOptions);
    await panel.openRequests.runAction(openedRequest, createSuccessor);
  }
  panel.openRequests.takeUnopenedRequest(id);
}

/** Opens a request and restores its unsaved input. Returns true if the request is then on the screen. */
async function restoreRequest(
  panel: CWorkFlowPanel,
  unsavedRequest: UnsavedRequest,
  isLatest: () => boolean,
): Promise<boolean> {
  const { id, area, isDeciding, result } = unsavedRequest;
  if (id === "") {
    await panel.openOrCreateRequest("", bringToFrontOptions);
  } else {
    const request = await loadRequest(panel, id);
    if (!request || !isLatest()) return false;
    await panel.openLoadedRequest(request, bringToFrontOptions, isLatest);
  }
  // the user may have closed the question about a conflict: the input stays saved
  if (
    panel.currentPage === "main" ||
    panel.iCurWf.stId !== id ||
    panel.openRequests.unopenedRequests.includes(unsavedRequest)
  )
    return false;
  if (area === "diz") panel.showCommentsTab();
  if (result !== null) panel.shownRequest.setDecision(result);
  if (isDeciding && panel.iCurWf.canUserDecide()) panel.showDecisionPage();
  return true;
}

/**
 * Restores all requests with unsaved input. Opens no more of them after the user has done something else; the returned
 * function then returns false.
 */
export async function restoreRequests(panel: CWorkFlowPanel, isLatestAtStart: () => boolean): Promise<() => boolean> {
  const unsavedRequests = [...panel.openRequests.unopenedRequests];
  let isLatestNavigation = isLatestAtStart;
  await Promise.all(unsavedRequests.map((unsavedRequest) => setIdIfCreated(panel, unsavedRequest)));
  for (const unsavedRequest of unsavedRequests) {
    if (unsavedRequest.isRenewed) await finishCreatingSuccessorRequest(panel, unsavedRequest, isLatestNavigation);
    else if (isLatestNavigation() && (await restoreRequest(panel, unsavedRequest, isLatestNavigation)))
      isLatestNavigation = startNavigation();
  }
  // requests without unsaved input needn't be restored later
  for (const { id, input, isRenewed } of unsavedRequests)
    if (!input && !isRenewed) panel.openRequests.takeUnopenedRequest(id);
  return isLatestNavigation;
}
