/**
 * Requests that were being filled in, answered or discussed when their page ended. They open again as they were left, and
 * the server gets nothing of it until their author saves.
 */
import { chosen } from "../../app/boxes.ts";
import { hasSessionEnded } from "../../app/kept-input.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { screens } from "../../app/screens.ts";
import { awaited, type FormInput } from "../forms/form-input.ts";
import { CWorkFlow } from "../model/workflow.ts";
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
  over: Version;
}

interface Version {
  /** -1 is the applicant's form. */
  step: number;
  /** null when this page had changed it, and has not read it since. */
  content: string | null;
}

function versionOf(request: CWorkFlow): Version {
  const { stRemarks, cfgForm, cfgDraftForm, iApr } = request;
  if (request.SelectStateIsPreparing()) return { step: -1, content: stRemarks + cfgForm.SaveIni() };
  return { step: iApr.nNextStep, content: request.GetApproveDraftComments() + cfgDraftForm.SaveIni() };
}

function inputOf({ request, forms, canEdit, state, panel }: OpenRequest): Input {
  const { edited } = canEdit ? forms.request : forms.approval;
  const over = versionOf(request);
  if (panel.opened.stored.has(request.stId)) over.content = null;
  const form = edited ? edited.input : (awaited.get(request) ?? null);
  return { form, words: canEdit ? state.remarks : state.comments, over };
}

export function keepRequest(open: OpenRequest): KeptRequest | null {
  const { request, forms, hasInput, creating } = open;
  const { busy, result, area, isDeciding } = open.state;
  const isNew = request.stId === "";
  if (!hasInput && (open.isLeft || (isNew && forms.scheme === 0))) return null;
  return {
    id: request.stId,
    token: request.stToken,
    scheme: forms.scheme,
    // an action on a new request begins with its place; once the session is over the server takes nothing
    isSent: (creating !== null || (busy && !isNew)) && !hasSessionEnded(),
    ...{ area, isDeciding, result },
    input: hasInput || isNew ? inputOf(open) : null,
  };
}

/** The server may have made it at the last tap: then the same token gives that one. */
export async function findPlace({ mdlWorkFlow, lists }: CWorkFlowPanel, kept: KeptRequest): Promise<void> {
  if (kept.id !== "" || !kept.isSent) return;
  const request = Object.assign(new CWorkFlow(), { stToken: kept.token });
  const answer = await mdlWorkFlow.forRequest(request).CreateWorkFlow({ nWfsID: kept.scheme });
  if (!answer.bOk) return;
  kept.id = request.stId;
  lists.renew();
}

/** What somebody has saved, submitted or decided elsewhere isn't replaced unasked. Undefined without an answer. */
async function isStillMeant({ request, name }: OpenRequest, { over }: Input, isSent: boolean) {
  const now = versionOf(request);
  const canGoOn = now.step === over.step && (now.step === -1 || request.SelectStateCanManage());
  if (isSent || (canGoOn && [now.content, null].includes(over.content))) return canGoOn;
  const key = canGoOn ? "msg.wfe.saved_elsewhere" : "msg.wfe.done_elsewhere";
  const mine = { id: "ok", text: lpk("mob.What I typed") };
  const theirs = { id: "cancel", text: lpk(canGoOn ? "mob.What was saved" : "OK") };
  // a page that has just begun waits below its mask
  screens.loadMask.EnsureHide();
  const choice = await chosen(name, lpkTip(key), canGoOn ? [mine, theirs] : [theirs], canGoOn);
  return choice && choice === "ok";
}

/** Opens a request for its user, with what waits of it. */
export async function showWithInput({ opened }: CWorkFlowPanel, open: OpenRequest, o: EditOptions): Promise<void> {
  const { request, isNew, forms, state } = open;
  const kept = open.hasInput ? undefined : opened.waiting.find(({ id }) => id === request.stId);
  const isMeant = kept?.input && (isNew || (await isStillMeant(open, kept.input, kept.isSent)));
  if (kept && isMeant === undefined) return;
  if (kept) opened.takeWaiting(kept.id);
  if (!kept?.input || !isMeant) {
    opened.show(open, o);
    return;
  }
  const { form, words } = kept.input;
  if (form) awaited.set(request, form);
  if (isNew) request.stToken = kept.token;
  opened.show(open, o);
  state[open.canEdit ? "remarks" : "comments"] = words;
  state.result = kept.result;
  if (!isNew || kept.scheme === 0) return;
  forms.cmbScheme.SetValue({ value: kept.scheme });
  void forms.chooseScheme();
}

/** Where its user was within it. */
export function returnTo({ panel, request }: OpenRequest, { area, isDeciding, result }: KeptRequest): void {
  if (area === "diz") panel.ActiveDiz();
  if (result !== null) panel.shown.choose(result);
  if (isDeciding && request.SelectStateCanManage()) panel.ActiveApprove();
}
