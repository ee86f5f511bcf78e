/** A request that was being filled in, answered or discussed when the session ended, and the way back into it. */
import { showFailure } from "../../app/boxes.ts";
import { CConfig } from "../../core/config.ts";
import { viewport } from "../../ui/viewport.ts";
import type { BegunLine } from "../forms/field.ts";
import type { WftFormPanel } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import { dueCitations } from "../forms/request-picker.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export interface KeptRequest {
  id: string;
  scheme: number;
  /** What its applicant or its approver had typed, as it would be saved; null when that is on the server. */
  draft: { form: string; remarks: string; cited: string[] } | null;
  decision: { form: string; comments: string; step: number } | null;
  /** The server gets only finished lines; these are for the form when it is open again. */
  lines?: Record<string, readonly BegunLine[]>;
  result: 0 | 1 | null;
  isDeciding: boolean;
  reply: string;
}

/** null while the form is not complete: it would replace a stored one. */
function formText(panel: WftFormPanel<LiveForm>): string | null {
  const { form, isReadable, read } = panel.take();
  return isReadable && (!form || form.state === "ready") ? read().SaveIni() : null;
}

const editedPanel = ({ state, pnlRequestInfoForm, pnlApproveInfoForm }: CWorkFlowPanel): WftFormPanel<LiveForm> =>
  state.canEdit ? pnlRequestInfoForm : pnlApproveInfoForm;

export function keepRequest(panel: CWorkFlowPanel): KeptRequest | null {
  const { state, iCurWf, pnlRequestInfoForm, thread } = panel;
  if (!panel.isOpen) return null;
  const scheme = iCurWf.nScheme || Number(panel.cmbScheme.GetValue());
  const kept: KeptRequest = {
    id: iCurWf.stId,
    scheme,
    draft: null,
    decision: null,
    result: state.result,
    isDeciding: state.card === "approve",
    reply: thread.editor.GetValue(),
  };
  if (panel.hasInput) {
    const form = scheme === 0 ? "" : formText(editedPanel(panel));
    const { remarks, comments } = state;
    if (state.canEdit && form !== null) {
      kept.draft = { form, remarks, cited: dueCitations(pnlRequestInfoForm.edited?.pickers ?? []) };
    } else if (!state.canEdit) {
      kept.decision = { form: form ?? "", comments, step: iCurWf.iApr.nNextStep };
    }
    kept.lines = editedPanel(panel).edited?.leftOut;
  }
  return kept.id !== "" || kept.draft ? kept : null;
}

function treeOf(text: string): CConfig {
  const tree = new CConfig();
  tree.OpenIni(text);
  return tree;
}

/** A new request gets its place on the server, and its id with it. */
async function saveDraft(panel: CWorkFlowPanel, kept: KeptRequest): Promise<boolean> {
  const { mdlWorkFlow } = panel;
  const { form, remarks, cited } = kept.draft!;
  if (kept.id === "") {
    mdlWorkFlow.GetCurWf(true);
    const created = await mdlWorkFlow.CreateWorkFlow({ nWfsID: kept.scheme });
    if (!created.bOk) return failed("err.wfe.reset", created);
    kept.id = mdlWorkFlow.GetCurWf().stId;
  }
  const cfgFormData = treeOf(form);
  cfgFormData.WriteString("", "Remarks", remarks);
  const saved = await mdlWorkFlow.SaveFormDraft({ nWfID: kept.id, cfgFormData });
  if (!saved.bOk) return failed("err.wfe.save", saved);
  for (const stCited of cited) await mdlWorkFlow.SetRefBy({ stCited, stRefBy: kept.id });
  void panel.OnReloadWorkFlow();
  return true;
}

async function saveDecision({ mdlWorkFlow }: CWorkFlowPanel, kept: KeptRequest): Promise<boolean> {
  const { form, comments: stComments, step: nStep } = kept.decision!;
  const saved = await mdlWorkFlow.SaveApproveDraft({ nId: kept.id, nStep, stComments, cfgFormData: treeOf(form) });
  return saved.bOk || failed("err.wfe.save", saved);
}

function failed(key: string, answer: Parameters<typeof showFailure>[1]): boolean {
  showFailure(key, answer);
  return false;
}

/** No scheme was chosen yet: there is nothing to ask the server for. */
async function beginAgain(panel: CWorkFlowPanel, remarks: string): Promise<boolean> {
  viewport.show(panel);
  await panel.OnEditWfe();
  panel.state.remarks = remarks;
  return true;
}

/** Into the form that has come back from the server without them; false while that could not be built. */
async function bringBackLines(panel: CWorkFlowPanel, lines: KeptRequest["lines"] = {}): Promise<boolean> {
  if (Object.values(lines).every(({ length }) => length === 0)) return true;
  const { edited } = editedPanel(panel);
  if (!edited || !(await edited.settled())) return false;
  edited.bringBack(lines);
  return true;
}

export async function bringBackRequest(panel: CWorkFlowPanel, kept: KeptRequest): Promise<boolean> {
  if (kept.id === "" && kept.scheme === 0) return beginAgain(panel, kept.draft?.remarks ?? "");
  // what was typed goes to the server first, so that the request opens like any other; else it still has to wait
  if (kept.draft && !(await saveDraft(panel, kept))) return false;
  if (kept.decision && !(await saveDecision(panel, kept))) return false;
  await panel.OnEditWfe(kept.id, { bIsNeedSetActive: true });
  if (panel.iCurWf.stId !== kept.id) return false;
  const hasLines = await bringBackLines(panel, kept.lines);
  if (kept.reply !== "") {
    panel.ActiveDiz();
    panel.thread.editor.val(kept.reply);
  }
  if (kept.result !== null) panel.state.result = kept.result;
  if (kept.isDeciding) panel.ActiveApprove();
  return hasLines;
}
