/** What others do with a request while somebody writes here: nothing of it is replaced unasked. */
import { askChoice, ShowInfo } from "../../app/boxes.ts";
import { inFlight } from "../../app/in-flight.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { timeoutErrorId } from "../../app/reply.ts";
import { screens } from "../../app/screens.ts";
import { isTyping } from "../../app/typing.ts";
import { CConfig } from "../../core/config.ts";
import { escapeHtml, normalizeSpaces } from "../../core/text.ts";
import type { Failure, RequestOptions, Result } from "../../model/service.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { OpenRequest } from "./open-request.ts";
import { showFiles } from "./request-files.ts";
import { goneRequest } from "./request-lists.ts";

/** What this phone has read of a request and sent to it. What else the server has is somebody else's. */
export interface Known {
  /** At which its reader writes: -1 is the applicant's form. null for who only reads. */
  step: number | null;
  contents: string[];
}

/** What people have written, in whatever order. What a form only offers is no content. */
export function contentOf(words: string, form: CConfig): string {
  const offered = [CConfig.TYPE_STRING_SET, CConfig.TYPE_STRING_EXP];
  const lines = form.GetAllValues().flatMap(({ stKey, stValue }) => {
    const stored = form.ReadRawValue(stKey, stValue);
    const value = typeof stored === "string" ? normalizeSpaces(stored) : stored;
    const isEmpty = value === "" || offered.includes(form.GetValueType(stKey, stValue));
    return isEmpty ? [] : JSON.stringify([stKey, stValue, value]);
  });
  return [normalizeSpaces(words), ...lines.sort()].join("\n");
}

export function knownOf(request: CWorkFlow): Known {
  const { stRemarks, cfgForm, cfgDraftForm, iApr, nState } = request;
  const asked = contentOf(stRemarks, cfgForm);
  if (request.SelectStateIsPreparing()) return { step: -1, contents: [asked] };
  if (!request.SelectStateCanManage()) return { step: null, contents: [`${nState} ${iApr.nNextStep} ${asked}`] };
  return { step: iApr.nNextStep, contents: [contentOf(request.GetApproveDraftComments(), cfgDraftForm)] };
}

const isAtSameStep = (now: CWorkFlow, known: Known): boolean => knownOf(now).step === known.step;

const isUnchanged = (now: CWorkFlow, known: Known): boolean =>
  isAtSameStep(now, known) && known.contents.includes(knownOf(now).contents[0]!);

/** It has gone on, and by what was sent from here: only the answer got lost. */
export function hasArrived(now: CWorkFlow, known: Known, sent = known.contents.at(-1)): boolean {
  if (isAtSameStep(now, known)) return false;
  if (known.step === -1) return contentOf(now.stRemarks, now.cfgForm) === sent;
  const user = models().GetAppMgr().GetLoginUserId();
  return now.iApr.gApprovals.some((row) => row[1] === user && contentOf(row[5], row[6]) === sent);
}

interface Written {
  /** The request's. */
  name: string;
  /** Remarks or comments. */
  words: string;
  known: Known;
  isLeft?: boolean;
}

/** Whether what was typed over a request still counts. Undefined without an answer. */
export async function isStillMeant(now: CWorkFlow, written: Written): Promise<boolean | undefined> {
  const { name, words, known, isLeft } = written;
  if (isUnchanged(now, known)) return true;
  // a page that has just begun waits below its mask
  screens.loadMask.EnsureHide();
  if (known.step === null || !isAtSameStep(now, known)) {
    const decided = now.iApr.gApprovals.map((step) => step[5]);
    const there = ["", now.stRemarks, now.GetApproveDraftComments(), ...decided].map(normalizeSpaces);
    const unsent = there.includes(normalizeSpaces(words)) ? "" : `\n\n${lpk("im.Not sent:")}\n${words}`;
    ShowInfo(name, escapeHtml(lpkTip("msg.wfe.done_elsewhere") + unsent));
    return false;
  }
  const buttons = [
    { id: "ok", text: lpk("mob.What is here") },
    { id: "cancel", text: lpk("mob.What was saved") },
  ];
  const choice = await askChoice(name, lpkTip("msg.wfe.saved_elsewhere"), buttons, !isLeft);
  return choice === undefined ? undefined : choice === "ok";
}

/** Whether what was typed counts for the request as it is now. If not, that shows. */
async function counts(open: OpenRequest, now: CWorkFlow): Promise<boolean> {
  const isMeant = await isStillMeant(now, open);
  if (isMeant) open.known = knownOf(now);
  else if (isMeant === false) open.panel.opened.showAnew(open, now);
  return isMeant === true;
}

const look = ({ panel, request }: OpenRequest, o?: RequestOptions) => panel.mdlWorkFlow.LoadForView(request.stId, o);

/**
 * Sends what takes the place of something on the server, and says whether it is there. What stopped it has been told.
 * Without knowing what is there nothing is sent.
 */
export async function replace(
  open: OpenRequest,
  operation: string,
  words: string,
  form: CConfig,
  send: () => Promise<Result<unknown>>,
): Promise<boolean> {
  const sent = contentOf(words, form);
  // whoever ends the page waits for both steps
  const found = await inFlight.add(look(open));
  if (!found.bOk) {
    // nothing was sent: nobody need wonder whether it has arrived
    const stErrId = found.stErrId === timeoutErrorId ? "err.network" : found.stErrId;
    return open.fail(operation, { ...found, stErrId });
  }
  const isThere = hasArrived(found.value, open.known, sent);
  if (!isThere && !(await counts(open, found.value))) return false;
  open.known.contents.push(sent);
  // what is there is answered once more
  const answer = await send();
  if (answer.bOk) return true;
  open.fail(operation, answer);
  if (isThere) open.panel.opened.showAnew(open, found.value);
  return false;
}

/** Of a request that is no more there is nothing to see, unless somebody has typed there. */
function closeIfGone(open: OpenRequest, answer: Failure): void {
  const { panel, request, state } = open;
  panel.lists.learnRefusal(request.stId, answer);
  if (answer.stErrId !== goneRequest || open.hasInput) return;
  open.isOver = true;
  // an action leads back at its end
  if (!open.isLeft && !state.busy) panel.opened.leave();
}

/** Whoever can't go on with a request sees what has become of it. */
export async function showIfOver(open: OpenRequest): Promise<void> {
  const found = await look(open);
  if (!found.bOk) closeIfGone(open, found);
  else if (!isAtSameStep(found.value, open.known)) open.panel.opened.showAnew(open, found.value);
}

/** Whoever looks at a request, or comes back to it, sees it as it is now, before they go on writing. */
export async function renewShown(open: OpenRequest): Promise<void> {
  const { panel, request, state } = open;
  if (request.stId === "") return;
  const files = String(request.GetAttInfo());
  const read = look(open, { bShowLoadMask: false });
  if (!open.isLeft) void panel.renewPosts(open, read);
  const answer = await read;
  if (!answer.bOk) return closeIfGone(open, answer);
  // it doesn't know of a photo that has arrived meanwhile
  if (String(request.GetAttInfo()) !== files) return renewShown(open);
  request.iAttInfo = answer.value.iAttInfo;
  showFiles(open);
  if (isUnchanged(answer.value, open.known) || open.isLeft || state.busy || isTyping()) return;
  if (!open.hasInput) panel.opened.showAnew(open, answer.value);
  else if (panel.opened.isSeen) await counts(open, answer.value);
}
