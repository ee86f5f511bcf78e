/**
 * Requests that were being filled in, answered or discussed when their page ended. They open again as they were left, and
 * the server gets nothing of it until their author saves.
 */
import { sessionLost } from "../../app/session-end.ts";
import { awaited, type FormInput } from "../forms/form-input.ts";
import { hasArrived, isStillMeant, type Known } from "./elsewhere.ts";
import { renew } from "./filing.ts";
import type { Area, OpenRequest, Result } from "./open-request.ts";
import type { EditOptions } from "./open-requests.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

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
}

interface Input {
  /** null while the form was still on its way, or when there is none. */
  form: FormInput | null;
  /** Remarks of its applicant, or comments of whoever decides. */
  words: string;
  /** What the server had when all this was typed over it. */
  over: Known;
}

function inputOf({ request, forms: { edited }, words, known }: OpenRequest): Input {
  const form = edited ? edited.input : (awaited.get(request) ?? null);
  return { form, words, over: known };
}

export function keepRequest(open: OpenRequest): KeptRequest | null {
  const { request, forms, hasInput } = open;
  const { busy, result, area, isDeciding } = open.state;
  const isNew = request.stId === "";
  const isRenewed = open.action === renew;
  if (!hasInput && !isRenewed && (open.isLeft || (isNew && forms.scheme === 0))) return null;
  return {
    id: request.stId,
    token: request.stToken,
    scheme: forms.scheme,
    // an action on a new request begins with its place; once the session is over the server takes nothing
    isSent: (open.mayBeThere || (busy && !isNew)) && !sessionLost.isSet,
    isRenewed,
    ...{ area, isDeciding, result },
    input: hasInput || isNew ? inputOf(open) : null,
  };
}

/** Opens a request for its user, with what waits of it. */
export async function showWithInput({ opened }: CWorkFlowPanel, open: OpenRequest, o: EditOptions): Promise<void> {
  const { request, isNew, forms, state } = open;
  const kept = open.hasInput ? undefined : opened.waiting.find(({ id }) => id === request.stId);
  const counts = async ({ over, words }: Input) => {
    // an earlier client has kept less
    const known = over.contents ? over : open.known;
    return !(kept!.isSent && hasArrived(request, known)) && isStillMeant(request, { name: open.name, words, known });
  };
  const isMeant = kept?.input && (isNew || (await counts(kept.input)));
  if (kept && isMeant === undefined) return;
  // the same token gives what has been made; in a copy of this tab another request may have begun with the same words
  if (kept?.isSent) {
    request.stToken = kept.token;
    open.mayBeThere = isNew;
  }
  if (kept && !kept.isRenewed) opened.takeWaiting(kept.id);
  if (!kept?.input || !isMeant) {
    opened.show(open, o);
    return;
  }
  const { form, words } = kept.input;
  if (form) awaited.set(request, form);
  opened.show(open, o);
  state[open.canEdit ? "remarks" : "comments"] = words;
  state.result = kept.result;
  if (!isNew || kept.scheme === 0) return;
  forms.cmbScheme.SetValue({ value: kept.scheme });
  // nobody is kept from what they do meanwhile
  void forms.chooseScheme({ bShowLoadMask: false });
}
