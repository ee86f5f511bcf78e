/**
 * Conflict detection: if somebody else has changed a request on the server while the user was writing, the user chooses
 * which version to keep.
 */
import { askChoice, ShowInfo } from "../../app/boxes.ts";
import { workInFlight } from "../../app/in-flight.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { timeoutErrorId } from "../../app/reply.ts";
import { isTyping } from "../../app/typing.ts";
import { CConfig } from "../../core/config.ts";
import { escapeHtml, normalizeSpaces } from "../../core/text.ts";
import type { Failure, RequestOptions, Result } from "../../model/service.ts";
import { type CWorkFlow, requestState } from "../model/workflow.ts";
import type { OpenRequest } from "./open-request.ts";
import { showFiles } from "./request-files.ts";
import { deletedRequestErrorId } from "./request-lists.ts";

/**
 * The versions of a request that this client has loaded or sent. If the server has another one, somebody else has changed
 * it. Stored with unsaved input, so the names of the fields must stay.
 */
export interface KnownVersions {
  /** The approval step that the user can edit; -1 for the applicant's form, null if the request is read-only. */
  step: number | null;
  /** The results of `fingerprintOf` for each version, the latest one last. */
  contents: string[];
  /** For approvers: the number of finished steps, and the applicant's form. A request may come back to a step with others. */
  decisionCount?: number;
  requestForm?: string;
}

/**
 * Returns all texts and values that users have entered, to compare two versions. Leaves out choice lists and formulas, and the
 * remarks in a form that is sent.
 */
export function fingerprintOf(remarksOrComments: string, form: CConfig): string {
  const choiceListAndFormulaTypes = [CConfig.TYPE_STRING_SET, CConfig.TYPE_STRING_EXP];
  const valueTexts = form.listValueNames().flatMap(({ stKey, stValue }) => {
    const storedValue = form.ReadRawValue(stKey, stValue);
    const comparedValue = typeof storedValue === "string" ? normalizeSpaces(storedValue) : storedValue;
    const isValueIgnored =
      comparedValue === "" ||
      (stKey === "" && stValue === "Remarks") ||
      choiceListAndFormulaTypes.includes(form.GetValueType(stKey, stValue));
    return isValueIgnored ? [] : JSON.stringify([stKey, stValue, comparedValue]);
  });
  return [normalizeSpaces(remarksOrComments), ...valueTexts.sort()].join("\n");
}

export function loadedVersionOf(request: CWorkFlow): KnownVersions {
  const { stRemarks, cfgForm, cfgDraftForm, gApprovals, nNextStep, nState } = request;
  const requestForm = fingerprintOf(stRemarks, cfgForm);
  const decisionCount = gApprovals.length;
  if (request.isDraft()) return { step: -1, contents: [requestForm] };
  if (!request.canUserDecide())
    return { step: null, contents: [[nState, nNextStep, decisionCount, requestForm].join(" ")] };
  const draftDecision = fingerprintOf(request.getDraftComments(), cfgDraftForm);
  return { step: nNextStep, contents: [draftDecision], decisionCount, requestForm };
}

function isAtSameStep(serverVersion: CWorkFlow, knownVersions: KnownVersions): boolean {
  const currentVersion = loadedVersionOf(serverVersion);
  return (["step", "decisionCount", "requestForm"] as const).every((key) => currentVersion[key] === knownVersions[key]);
}

const isUnchanged = (serverVersion: CWorkFlow, knownVersions: KnownVersions): boolean =>
  isAtSameStep(serverVersion, knownVersions) &&
  knownVersions.contents.includes(loadedVersionOf(serverVersion).contents[0]!);

/**
 * True if the request has moved on to the next step with the content that was sent from here: the server did the work, and
 * only its response got lost.
 */
export function wasAlreadySaved(
  serverVersion: CWorkFlow,
  knownVersions: KnownVersions,
  sent = knownVersions.contents.at(-1),
): boolean {
  const { step, decisionCount = 0 } = knownVersions;
  // if the request waits at the step again, the same content would be a new submission or decision
  if (loadedVersionOf(serverVersion).step === step) return false;
  if (step === -1) return fingerprintOf(serverVersion.stRemarks, serverVersion.cfgForm) === sent;
  const userId = models().getLoggedInUserMgr().GetLoginUserId();
  const decision = serverVersion.gApprovals[decisionCount];
  return decision?.nApprover === userId && fingerprintOf(decision.stComments, decision.cfgForm) === sent;
}

/**
 * True if a request still waits after the server has reported the success of its submission or decision. Some servers ignore
 * what equals an earlier one, also if the request has been sent back since.
 */
export function wasIgnored(serverVersion: CWorkFlow, { request, knownRequestVersions }: OpenRequest): boolean {
  const { step, decisionCount = request.gApprovals.length } = knownRequestVersions;
  const isWaiting =
    step === -1
      ? serverVersion.isDraft()
      : serverVersion.nState === requestState.submitted && serverVersion.nNextStep === step;
  // with another decision, the request has been sent back again
  return isWaiting && serverVersion.gApprovals.length === decisionCount;
}

/** Added to a message, so that the user can copy a text that can't be sent any more. */
export const describeUnsentText = (text: string): string =>
  normalizeSpaces(text) === "" ? "" : `\n\n${lpk("im.Not sent:")}\n${text}`;

interface UnsavedInput {
  /** The title of the question. */
  schemeName: string;
  remarksOrComments: string;
  knownRequestVersions: KnownVersions;
  isInBackground?: boolean;
}

/**
 * Returns true if the unsaved input still applies to the request as the server has it now, false if the server's version
 * shall be shown, and undefined if the user closed the question without an answer.
 */
export async function resolveConflict(serverVersion: CWorkFlow, unsaved: UnsavedInput): Promise<boolean | undefined> {
  const { schemeName, remarksOrComments, knownRequestVersions, isInBackground } = unsaved;
  if (isUnchanged(serverVersion, knownRequestVersions)) return true;
  // after a reload the load mask would cover the question
  pageUi.loadMask.forceHide();
  if (knownRequestVersions.step === null || !isAtSameStep(serverVersion, knownRequestVersions)) {
    const approvalComments = serverVersion.iApr.gApprovals.map((step) => step[5]);
    const savedTexts = ["", serverVersion.stRemarks, serverVersion.getDraftComments(), ...approvalComments].map(
      normalizeSpaces,
    );
    const isTextSaved = savedTexts.includes(normalizeSpaces(remarksOrComments));
    const unsentText = isTextSaved ? "" : describeUnsentText(remarksOrComments);
    ShowInfo(schemeName, escapeHtml(lpkTip("msg.wfe.done_elsewhere") + unsentText));
    return false;
  }
  const versionButtons = [
    { id: "ok", text: lpk("mob.What is here") },
    { id: "cancel", text: lpk("mob.What was saved") },
  ];
  const chosenVersion = await askChoice(schemeName, lpkTip("msg.wfe.saved_elsewhere"), versionButtons, !isInBackground);
  return chosenVersion === undefined ? undefined : chosenVersion === "ok";
}

/**
 * Removes the unsaved input of a request that was deleted while the page was closed. Shows an approver's comments once more.
 * Returns false if the user doesn't know yet that the request is gone.
 */
export function discardInputOfDeletedRequest({ openRequests }: OpenRequest["panel"], id: string): boolean {
  const unsavedRequest = openRequests.takeUnopenedRequest(id);
  if (!unsavedRequest) return false;
  const { input, scheme, isSent } = unsavedRequest;
  const unsentText = input && input.over.step !== -1 ? describeUnsentText(input.words) : "";
  if (unsentText === "") return isSent;
  pageUi.loadMask.forceHide();
  ShowInfo(models().GetWFSMgr().GetNameById(scheme), escapeHtml(lpk(deletedRequestErrorId) + unsentText));
  return true;
}

/** Resolves a conflict with the server's version, and shows that version if the user gives up their own input. */
async function askToKeepUnsavedInput(open: OpenRequest, serverVersion: CWorkFlow): Promise<boolean> {
  const wantsToKeepInput = await resolveConflict(serverVersion, open);
  if (wantsToKeepInput) open.knownRequestVersions = loadedVersionOf(serverVersion);
  else if (wantsToKeepInput === false) open.panel.openRequests.replaceWithServerVersion(open, serverVersion);
  return wantsToKeepInput === true;
}

const reloadRequest = ({ panel, request }: OpenRequest, options?: RequestOptions) =>
  panel.requestMgr.loadRequestWithRights(request.stId, options);

/**
 * Reads the request again, and overwrites it only if nobody else has changed it or the user agrees. Returns true if the
 * server has the new version; otherwise the user has been told the reason.
 */
export async function saveUnlessConflict(
  open: OpenRequest,
  operation: string,
  remarksOrComments: string,
  form: CConfig,
  send: () => Promise<Result<unknown>>,
): Promise<boolean> {
  const sentFingerprint = fingerprintOf(remarksOrComments, form);
  // a reload waits for requests in flight; this one only reads, but the request that saves follows it
  const loadResult = await workInFlight.add(reloadRequest(open));
  if (!loadResult.bOk) {
    // the error after a timeout says that the outcome is unknown, but here nothing was saved yet
    const errorId = loadResult.stErrId === timeoutErrorId ? "err.network" : loadResult.stErrId;
    return open.reportFailure(operation, { ...loadResult, stErrId: errorId });
  }
  const isAlreadySaved = wasAlreadySaved(loadResult.value, open.knownRequestVersions, sentFingerprint);
  if (!isAlreadySaved && !(await askToKeepUnsavedInput(open, loadResult.value))) return false;
  // `onSent` isn't always called for a request in the background
  open.knownRequestVersions.contents.push(sentFingerprint);
  // if the server already has this content, it only repeats its response
  const sendResult = await send();
  if (sendResult.bOk) return true;
  open.reportFailure(operation, sendResult);
  if (isAlreadySaved) open.panel.openRequests.replaceWithServerVersion(open, loadResult.value);
  return false;
}

/** Closes a request that was deleted on the server, unless it has unsaved input. */
function closeIfDeleted(open: OpenRequest, result: Failure): void {
  const { panel, request, state } = open;
  panel.requestLists.removeRowIfDeleted(request.stId, result);
  if (result.stErrId !== deletedRequestErrorId || open.hasInput) return;
  open.isNoLongerUsable = true;
  // a running action closes the view when it ends
  if (!open.isInBackground && !state.isBusy) panel.openRequests.closeShownRequest();
}

/** Shows the server's version if the request was deleted or has moved on to another step. */
export async function reopenIfStepChanged(open: OpenRequest): Promise<void> {
  const loadResult = await reloadRequest(open);
  if (!loadResult.bOk) closeIfDeleted(open, loadResult);
  else if (!isAtSameStep(loadResult.value, open.knownRequestVersions))
    open.panel.openRequests.replaceWithServerVersion(open, loadResult.value);
}

/** Reads an open request again, and shows other people's changes before the user continues to write. */
export async function refreshRequest(open: OpenRequest): Promise<void> {
  const { panel, request, state } = open;
  if (request.stId === "") return;
  const fileRowsBeforeReload = String(request.GetAttInfo());
  const responsePromise = reloadRequest(open, { bShowLoadMask: false });
  if (!open.isInBackground) void panel.refreshPosts(open, responsePromise);
  const reloadResult = await responsePromise;
  if (!reloadResult.bOk) return closeIfDeleted(open, reloadResult);
  // an upload has finished since, so the response may lack that file
  if (String(request.GetAttInfo()) !== fileRowsBeforeReload) return refreshRequest(open);
  request.iAttInfo = reloadResult.value.iAttInfo;
  showFiles(open);
  if (isUnchanged(reloadResult.value, open.knownRequestVersions) || open.isInBackground || state.isBusy || isTyping())
    return;
  if (!open.hasInput) panel.openRequests.replaceWithServerVersion(open, reloadResult.value);
  else if (panel.openRequests.isPanelActive) await askToKeepUnsavedInput(open, reloadResult.value);
}
