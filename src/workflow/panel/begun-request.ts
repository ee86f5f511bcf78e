/** What outlives the page of a request that is being filled in, answered or discussed. */
import type { PendingUpload } from "../../app/pending-uploads.ts";
import { sessionLost } from "../../app/session-end.ts";
import { type FormInput, restoredInput } from "../forms/form-input.ts";
import type { Known } from "./elsewhere.ts";
import { renew } from "./filing.ts";
import type { Area, OpenRequest, Result } from "./open-request.ts";

/** Plain JSON. */
export interface KeptRequest {
  /** "" while the server has no place for it. */
  id: string;
  /** Names it to the server before it has an id: when it has just been made there, it is not made again. */
  token: string;
  scheme: number;
  /** An action was on its way: what has changed on the server since may have come from here. */
  isSent: boolean;
  /** Its successor was being made, with the same token. */
  isRenewed: boolean;
  area: Area;
  isDeciding: boolean;
  result: Result;
  /** null when somebody only looked at it. */
  input: Input | null;
  /** On their way to it. Earlier clients kept none. */
  files?: PendingUpload[];
}

export interface Input {
  /** null while the form was still on its way, or when there is none. */
  form: FormInput | null;
  /** Remarks of its applicant, or comments of whoever decides. */
  words: string;
  /** What the server had when all this was typed over it. */
  over: Known;
}

export function keepRequest(open: OpenRequest): KeptRequest | null {
  const { request, forms, hasInput, words, known: over } = open;
  const { busy, result, area, isDeciding } = open.state;
  const isNew = request.stId === "";
  const isRenewed = open.action === renew;
  const { edited } = forms;
  // what nobody has typed is there again without it
  const form = edited?.isTouched ? edited.input : (restoredInput.get(request) ?? null);
  if (!hasInput && !isRenewed && (open.isLeft || (isNew && forms.scheme === 0))) return null;
  return {
    id: request.stId,
    token: request.stToken,
    scheme: forms.scheme,
    // an action on a new request begins with its place; once the session is over the server takes nothing
    isSent: (open.mayBeThere || (busy && !isNew)) && !sessionLost.isSet,
    isRenewed,
    area,
    isDeciding,
    result,
    input: hasInput || isNew ? { form, words, over } : null,
    files: [...open.files.upload.pending],
  };
}
