/** Saves what the user has entered into a request, so that it survives a reload of the page. */
import type { PendingUpload } from "../../app/pending-uploads.ts";
import { sessionLostFlag } from "../../app/session-end.ts";
import { type FormInput, inputToRestoreByRequest } from "../forms/form-input.ts";
import { createSuccessor } from "./applicant-actions.ts";
import type { KnownVersions } from "./conflicts.ts";
import type { Decision, OpenRequest, RequestTab } from "./open-request.ts";

/** Stored as JSON: phones in use have it, so the names of the fields must stay. */
export interface UnsavedRequest {
  /** "" until the server has created the request. */
  id: string;
  /** Sent with the create request: the same token never creates a second request. */
  token: string;
  scheme: number;
  /** An action was in flight, so a change on the server may be its result. */
  isSent: boolean;
  /** This rejected request was being replaced by a new one. The new request gets this one's token. */
  isRenewed: boolean;
  area: RequestTab;
  isDeciding: boolean;
  result: Decision;
  /** null if the user only looked at the request. */
  input: UnsavedRequestInput | null;
  /** Uploads in flight. Missing if an earlier version of the client saved the request. */
  files?: PendingUpload[];
}

export interface UnsavedRequestInput {
  /** null if the form hadn't loaded yet, or if there is none. */
  form: FormInput | null;
  /** The applicant's remarks, or the approver's comments. */
  words: string;
  /** The version on the server that the user was changing. */
  over: KnownVersions;
  /** `CWorkFlow.linkedIds`. Missing if an earlier version of the client saved the request. */
  linked?: string[];
}

/** Returns null if there is nothing to restore. */
export function collectRequestInput(open: OpenRequest): UnsavedRequest | null {
  const { request, forms, hasInput, remarksOrComments, knownRequestVersions } = open;
  const { isBusy, decision, tab, isDeciding } = open.state;
  const isNew = request.stId === "";
  const isBeingRenewed = open.runningAction === createSuccessor;
  const { editedForm } = forms;
  const form = editedForm?.isTouched ? editedForm.input : (inputToRestoreByRequest.get(request) ?? null);
  const linked = [...request.linkedIds];
  if (!hasInput && !isBeingRenewed && (open.isInBackground || (isNew && forms.schemeId === 0))) return null;
  return {
    id: request.stId,
    token: request.stToken,
    scheme: forms.schemeId,
    // an action on a new request first creates it; after the session has ended the server accepts nothing
    isSent: (open.mayExistOnServer || (isBusy && !isNew)) && !sessionLostFlag.isSet,
    isRenewed: isBeingRenewed,
    area: tab,
    isDeciding,
    result: decision,
    input: hasInput || isNew ? { form, words: remarksOrComments, over: knownRequestVersions, linked } : null,
    files: [...open.filesPanel.upload.pendingUploads],
  };
}
