/** Requests that were being filled in, answered or discussed when the page ended, and the way back into them. */
import { showFailure } from "../../app/boxes.ts";
import { CConfig } from "../../core/config.ts";
import type { Answer } from "../../model/service.ts";
import type { WftFormPanel } from "../forms/form-panel.ts";
import type { LeftOut } from "../forms/left-out.ts";
import type { LiveForm } from "../forms/live-form.ts";
import { dueCitations } from "../forms/request-picker.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { Area, OpenRequest, Result } from "./open-request.ts";
import type { EditOptions } from "./open-requests.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/** null while the form was still on its way: it would replace a stored one. */
type FormText = string | null;
interface Draft {
  form: FormText;
  remarks: string;
  cited: string[];
}
interface Decision {
  form: FormText;
  comments: string;
  step: number;
}

export interface KeptRequest extends Partial<LeftOut> {
  id: string;
  /** Names a request without an id to the server: when it has just been made there, it is not made again. */
  token: string;
  scheme: number;
  /** What its applicant or its approver had typed, as it would be saved; null when that is on the server. */
  draft: Draft | null;
  decision: Decision | null;
  result: Result;
  area: Area;
  isDeciding: boolean;
}

function textOf(panel: WftFormPanel<LiveForm>): FormText {
  const { form, isReadable, read } = panel.take();
  return isReadable && (!form || form.state === "ready") ? read().SaveIni() : null;
}

const editedPanel = ({ canEdit, forms }: OpenRequest): WftFormPanel<LiveForm> =>
  canEdit ? forms.request : forms.approval;

export function keepRequest(open: OpenRequest): KeptRequest | null {
  const { request, forms, canEdit, hasInput } = open;
  const { remarks, comments, result, area, isDeciding } = open.state;
  if (open.isLeft && !hasInput) return null;
  const { scheme } = forms;
  const about = { id: request.stId, token: request.stToken, scheme, result, area, isDeciding };
  const kept: KeptRequest = { ...about, draft: null, decision: null };
  if (hasInput) {
    const { edited } = editedPanel(open);
    const form = textOf(editedPanel(open));
    if (canEdit) kept.draft = { form, remarks, cited: dueCitations(edited?.pickers ?? []) };
    // a step may ask for nothing of its own
    else kept.decision = { form: edited ? form : "", comments, step: request.iApr.nNextStep };
    Object.assign(kept, edited?.leftOut);
  }
  return kept.id !== "" || kept.draft ? kept : null;
}

function treeOf(text: FormText): CConfig {
  const tree = new CConfig();
  tree.OpenIni(text ?? "");
  return tree;
}

function isDone(key: string, answer: Answer<unknown>): boolean {
  if (!answer.bOk) showFailure(key, answer);
  return answer.bOk;
}

/** A new request gets its place on the server, and its id with it. */
async function create(panel: CWorkFlowPanel, { token, scheme }: KeptRequest): Promise<Answer<CWorkFlow>> {
  const request = Object.assign(new CWorkFlow(), { stToken: token });
  const answer = await panel.mdlWorkFlow.forRequest(request).CreateWorkFlow({ nWfsID: scheme });
  return answer.bOk ? { bOk: true, value: request } : answer;
}

async function saveDraft({ mdlWorkFlow }: CWorkFlowPanel, nWfID: string, { form, remarks, cited }: Draft) {
  const cfgFormData = treeOf(form);
  cfgFormData.WriteString("", "Remarks", remarks);
  if (!isDone("err.wfe.save", await mdlWorkFlow.SaveFormDraft({ nWfID, cfgFormData }))) return false;
  for (const stCited of cited) await mdlWorkFlow.SetRefBy({ stCited, stRefBy: nWfID });
  return true;
}

async function saveDecision({ mdlWorkFlow }: CWorkFlowPanel, nId: string, { form, comments, step }: Decision) {
  const record = { nId, nStep: step, stComments: comments, cfgFormData: treeOf(form) };
  return isDone("err.wfe.save", await mdlWorkFlow.SaveApproveDraft(record));
}

/** Sends what the server lacks; whoever has submitted or decided the request meanwhile has sent all this. */
function sendRest(
  panel: CWorkFlowPanel,
  request: CWorkFlow,
  { draft, decision }: KeptRequest,
): Promise<boolean> | null {
  const isWaiting = request.SelectStateCanManage() && request.iApr.nNextStep === decision?.step;
  if (draft && draft.form !== null && request.SelectStateIsPreparing()) return saveDraft(panel, request.stId, draft);
  if (decision && decision.form !== null && isWaiting) return saveDecision(panel, request.stId, decision);
  return null;
}

/** Nothing waits for a request that is no more; any other refusal may pass, and what was typed waits for that. */
const isGone = (stErrId: string): boolean => stErrId === "err.wfe.not_exist";

/** Its form was not there yet: there is nothing to ask the server for. */
async function beginAgain(panel: CWorkFlowPanel, { scheme, draft }: KeptRequest): Promise<boolean> {
  await panel.OnEditWfe("", { bIsNeedSetActive: true });
  const { state, forms } = panel.shown;
  state.remarks = draft?.remarks ?? "";
  if (scheme !== 0) forms.cmbScheme.SetValue({ value: scheme });
  void forms.chooseScheme();
  return true;
}

/** What the server has not got: texts beside a form that was still on its way, and what no draft can hold. */
async function complete(
  open: OpenRequest,
  { draft, decision, lines = {}, unread = {} }: KeptRequest,
): Promise<boolean> {
  if (draft?.form === null) open.state.remarks = draft.remarks;
  if (decision?.form === null) open.state.comments = decision.comments;
  if ([lines, unread].flatMap<{ length: number }>(Object.values).every(({ length }) => length === 0)) return true;
  const { edited } = editedPanel(open);
  if (!edited || !(await edited.settled())) return false;
  edited.bringBack({ lines, unread });
  return true;
}

/** Without it the page has just begun. */
export interface Opening {
  /** The request as the server has it. */
  read?: CWorkFlow;
  o?: EditOptions;
  isWanted?: () => boolean;
}

async function find(panel: CWorkFlowPanel, kept: KeptRequest, read?: CWorkFlow): Promise<Answer<CWorkFlow>> {
  if (read) return { bOk: true, value: read };
  return kept.id === "" ? create(panel, kept) : panel.mdlWorkFlow.LoadForView(kept.id);
}

/** What was typed goes to the server first, so that the request opens like any other; else it still has to wait. */
export async function bringBackRequest(
  panel: CWorkFlowPanel,
  kept: KeptRequest,
  { read, o = { bIsNeedSetActive: true }, isWanted = () => true }: Opening = {},
): Promise<boolean> {
  if (kept.id === "" && !kept.draft?.form) return beginAgain(panel, kept);
  const found = await find(panel, kept, read);
  if (!found.bOk && kept.id !== "" && isGone(found.stErrId)) return true;
  if (!found.bOk) return isDone(kept.id === "" ? "err.wfe.reset" : "err.wfe.load", found);
  const request = found.value;
  // from now on its user can open it, too
  kept.id = request.stId;
  const sent = sendRest(panel, request, kept);
  const isRefused = sent !== null && !(await sent);
  // a new one, or one that has changed last
  if (sent) panel.lists.renew();
  if (isRefused || !isWanted()) return false;
  if (sent) await panel.OnEditWfe(request.stId, o);
  else await panel.view(request, o);
  const open = panel.shown;
  // by now the user may have opened something else
  if (open.request.stId !== request.stId) return true;
  open.state.result = kept.result;
  // whoever has tapped the request begins at its head
  if (read) return complete(open, kept);
  if (kept.area === "diz") open.panel.ActiveDiz();
  panel.opened.lastResult ??= kept.result;
  if (kept.isDeciding && request.SelectStateCanManage()) open.panel.ActiveApprove();
  return complete(open, kept);
}
