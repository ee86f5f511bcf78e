/** What others do with a request while somebody writes here: nothing of it is replaced unasked. */
import { chosen, ShowInfo } from "../../app/boxes.ts";
import { unanswered } from "../../app/early.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { screens } from "../../app/screens.ts";
import { isTyping } from "../../app/typing.ts";
import { escapeMarkup } from "../../core/text.ts";
import type { Answer, Failure } from "../../model/service.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { OpenRequest } from "./open-request.ts";

/** What somebody saw of a request as they read it, or wrote over it. */
export interface Version {
  /** At which they write: -1 is the applicant's form. null for who only reads. */
  step: number | null;
  /** null when the server may have got something from here since. */
  content: string | null;
}

export function versionOf(request: CWorkFlow): Version {
  const { stRemarks, cfgForm, cfgDraftForm, iApr, nState } = request;
  const asked = stRemarks + cfgForm.SaveIni();
  if (request.SelectStateIsPreparing()) return { step: -1, content: asked };
  if (!request.SelectStateCanManage()) return { step: null, content: `${nState} ${iApr.nNextStep} ${asked}` };
  return { step: iApr.nNextStep, content: request.GetApproveDraftComments() + cfgDraftForm.SaveIni() };
}

const isAtSameStep = (now: CWorkFlow, seen: Version): boolean => versionOf(now).step === seen.step;
export const canGoOn = (now: CWorkFlow, seen: Version): boolean => seen.step !== null && isAtSameStep(now, seen);

const isUnchanged = (now: CWorkFlow, seen: Version): boolean =>
  isAtSameStep(now, seen) && [versionOf(now).content, null].includes(seen.content);

interface Written {
  /** The request's. */
  name: string;
  /** Remarks or comments. */
  words: string;
  seen: Version;
  isLeft?: boolean;
}

/** Whether what was typed over a version still counts. Undefined without an answer. */
export async function isStillMeant(now: CWorkFlow, written: Written): Promise<boolean | undefined> {
  const { name, words, seen, isLeft } = written;
  if (isUnchanged(now, seen)) return true;
  // a page that has just begun waits below its mask
  screens.loadMask.EnsureHide();
  if (!canGoOn(now, seen)) {
    const decided = now.iApr.gApprovals.map((step) => step[5]);
    const isKnown = ["", now.stRemarks, now.GetApproveDraftComments(), ...decided].includes(words);
    const unsent = isKnown ? "" : `\n\n${lpk("im.Not sent:")}\n${words}`;
    ShowInfo(name, escapeMarkup(lpkTip("msg.wfe.done_elsewhere") + unsent));
    return false;
  }
  const buttons = [
    { id: "ok", text: lpk("mob.What I typed") },
    { id: "cancel", text: lpk("mob.What was saved") },
  ];
  const choice = await chosen(name, lpkTip("msg.wfe.saved_elsewhere"), buttons, !isLeft);
  return choice === undefined ? undefined : choice === "ok";
}

/** Whether what was typed counts for the request as it is now. If not, that shows. */
async function counts(open: OpenRequest, now: CWorkFlow): Promise<boolean> {
  const isMeant = await isStillMeant(now, open);
  if (isMeant) open.seen = versionOf(now);
  else if (isMeant === false) await open.panel.opened.showAnew(open, now);
  return isMeant === true;
}

async function stillCounts(open: OpenRequest): Promise<boolean> {
  const answer = await open.panel.mdlWorkFlow.LoadForView(open.request.stId);
  // whoever sends it hears why
  return !answer.bOk || counts(open, answer.value);
}

export const isOutcomeUnknown = ({ stErrId }: Failure): boolean => [unanswered, "err.network"].includes(stErrId);

/** Sends what changes a request on the server, and says whether it is there. What stopped it has been told. */
export async function change(open: OpenRequest, operation: string, send: () => Promise<Answer<unknown>>) {
  const answer = await send();
  const isRefused = !answer.bOk && !isOutcomeUnknown(answer);
  if (!isRefused) open.seen = { ...open.seen, content: null };
  if (answer.bOk) return true;
  // somebody may have been quicker
  return (!isRefused || (await stillCounts(open))) && open.fail(operation, answer);
}

/** The same for what takes the place of something: that may be somebody else's by now. */
export async function replace(...[open, operation, send]: Parameters<typeof change>): Promise<boolean> {
  // the server takes what it has got already once more
  const isOwn = open.seen.content === null;
  return (isOwn || (await stillCounts(open))) && change(open, operation, send);
}

/** Whoever comes back to a request sees it as it is now, before they go on writing. */
export async function renewShown(open: OpenRequest): Promise<void> {
  const { panel, request, state } = open;
  if (request.stId === "" || state.busy) return;
  const read = panel.mdlWorkFlow.LoadForView(request.stId, { bShowLoadMask: false });
  void panel.renewPosts(open, read);
  const answer = await read;
  if (!answer.bOk || isUnchanged(answer.value, open.seen) || open.isLeft || state.busy || isTyping()) return;
  if (!open.hasInput) await panel.opened.showAnew(open, answer.value);
  else if (panel.opened.isSeen) await counts(open, answer.value);
}
