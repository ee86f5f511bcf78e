/** Requests that were being filled in, answered or discussed when the page ended, and the way back into them. */
import { showFailure } from "../../app/boxes.ts";
import { CConfig } from "../../core/config.ts";
import type { Answer } from "../../model/service.ts";
import type { BegunLine } from "../forms/field.ts";
import type { WftFormPanel } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import { dueCitations } from "../forms/request-picker.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { Area, OpenRequest } from "./open-request.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export interface KeptRequest {
  id: string;
  /** Names a request without an id to the server: when it has just been made there, it is not made again. */
  token: string;
  scheme: number;
  /** What its applicant or its approver had typed, as it would be saved; null when that is on the server. */
  draft: { form: string; remarks: string; cited: string[] } | null;
  decision: { form: string; comments: string; step: number } | null;
  /** The server gets only finished lines; these are for the form when it is open again. */
  lines?: Record<string, readonly BegunLine[]>;
  result: 0 | 1 | null;
  area: Area;
  isDeciding: boolean;
}

/** null while the form is not complete: it would replace a stored one. */
function formText(panel: WftFormPanel<LiveForm>): string | null {
  const { form, isReadable, read } = panel.take();
  return isReadable && (!form || form.state === "ready") ? read().SaveIni() : null;
}

const editedPanel = ({ canEdit, forms }: OpenRequest): WftFormPanel<LiveForm> =>
  canEdit ? forms.request : forms.approval;

export function keepRequest(open: OpenRequest): KeptRequest | null {
  const { request, forms, canEdit, hasInput } = open;
  const { remarks, comments, area, isDeciding } = open.state;
  if (open.isLeft && !hasInput) return null;
  const { scheme } = forms;
  const { result } = open.panel.opened.state;
  const about = { id: request.stId, token: request.stToken, scheme, result, area, isDeciding };
  const kept: KeptRequest = { ...about, draft: null, decision: null };
  if (hasInput) {
    const edited = editedPanel(open);
    const form = scheme === 0 ? "" : formText(edited);
    if (canEdit && form !== null) {
      kept.draft = { form, remarks, cited: dueCitations(edited.edited?.pickers ?? []) };
    } else if (!canEdit) {
      kept.decision = { form: form ?? "", comments, step: request.iApr.nNextStep };
    }
    kept.lines = edited.edited?.leftOut;
  }
  return kept.id !== "" || kept.draft ? kept : null;
}

function treeOf(text: string): CConfig {
  const tree = new CConfig();
  tree.OpenIni(text);
  return tree;
}

function isDone(key: string, answer: Answer<unknown>): boolean {
  if (!answer.bOk) showFailure(key, answer);
  return answer.bOk;
}

/** A new request gets its place on the server, and its id with it. */
async function create({ mdlWorkFlow }: CWorkFlowPanel, { token, scheme }: KeptRequest): Promise<CWorkFlow | null> {
  const request = Object.assign(new CWorkFlow(), { stToken: token });
  const answer = await mdlWorkFlow.forRequest(request).CreateWorkFlow({ nWfsID: scheme });
  return isDone("err.wfe.reset", answer) ? request : null;
}

async function saveDraft({ mdlWorkFlow }: CWorkFlowPanel, nWfID: string, draft: KeptRequest["draft"]) {
  const { form, remarks, cited } = draft!;
  const cfgFormData = treeOf(form);
  cfgFormData.WriteString("", "Remarks", remarks);
  if (!isDone("err.wfe.save", await mdlWorkFlow.SaveFormDraft({ nWfID, cfgFormData }))) return false;
  for (const stCited of cited) await mdlWorkFlow.SetRefBy({ stCited, stRefBy: nWfID });
  return true;
}

async function saveDecision({ mdlWorkFlow }: CWorkFlowPanel, nId: string, decision: KeptRequest["decision"]) {
  const { form, comments: stComments, step: nStep } = decision!;
  const record = { nId, nStep, stComments, cfgFormData: treeOf(form) };
  return isDone("err.wfe.save", await mdlWorkFlow.SaveApproveDraft(record));
}

/** Into the form that has come back from the server without them; false while that could not be built. */
async function bringBackLines(open: OpenRequest, lines: KeptRequest["lines"] = {}): Promise<boolean> {
  if (Object.values(lines).every(({ length }) => length === 0)) return true;
  const { edited } = editedPanel(open);
  if (!edited || !(await edited.settled())) return false;
  edited.bringBack(lines);
  return true;
}

/** No scheme was chosen yet: there is nothing to ask the server for. */
async function beginAgain(panel: CWorkFlowPanel, remarks: string): Promise<boolean> {
  await panel.OnEditWfe("", { bIsNeedSetActive: true });
  panel.shown.state.remarks = remarks;
  return true;
}

/** The server speaks of the request itself, and not of the way to it. */
const isGone = (stErrId: string): boolean => !/^err\.(network|websvo)/.test(stErrId);

/** What was typed goes to the server first, so that the request opens like any other; else it still has to wait. */
export async function bringBackRequest(panel: CWorkFlowPanel, kept: KeptRequest): Promise<boolean> {
  const { draft, decision } = kept;
  if (kept.id === "" && kept.scheme === 0) return beginAgain(panel, draft?.remarks ?? "");
  let request: CWorkFlow | null;
  if (kept.id === "") {
    request = await create(panel, kept);
  } else {
    const answer = await panel.mdlWorkFlow.LoadForView(kept.id);
    if (!answer.bOk && isGone(answer.stErrId)) return true;
    request = isDone("err.wfe.load", answer) && answer.bOk ? answer.value : null;
  }
  if (!request) return false;
  // whoever has submitted or decided it meanwhile has sent all this
  const isDraft = request.SelectStateIsPreparing();
  const isWaiting = request.SelectStateCanManage() && request.iApr.nNextStep === decision?.step;
  if (draft && isDraft && !(await saveDraft(panel, request.stId, draft))) return false;
  if (decision && isWaiting && !(await saveDecision(panel, request.stId, decision))) return false;
  await panel.OnEditWfe(request.stId, { bIsNeedSetActive: true });
  const open = panel.shown;
  if (open.request.stId !== request.stId) return true;
  if (draft && !isDraft) return true;
  const hasLines = await bringBackLines(open, kept.lines);
  if (kept.area === "diz") open.panel.ActiveDiz();
  if (kept.result !== null) panel.opened.state.result = kept.result;
  if (kept.isDeciding && request.SelectStateCanManage()) open.panel.ActiveApprove();
  return hasLines;
}
