/** What its applicant does with a request. */
import { askYesNo } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { withLoadMask } from "../../app/screens.ts";
import { runSafely } from "../../core/rethrow.ts";
import type { Operation } from "../../model/service.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import { requestsToLink } from "../forms/request-picker.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { WfeSubmitValue } from "../model/workflow-mgr.ts";
import { replace, showIfOver } from "./elsewhere.ts";
import { OpenRequest } from "./open-request.ts";
import { goneRequest } from "./request-lists.ts";
import { filledIn } from "./sending.ts";

/** Who has just filed a request finds it at the top of their list. */
function showInLists({ panel, isNew, isLeft }: OpenRequest): void {
  panel.lists.renew();
  if (isNew && !isLeft) void panel.lists.requests.refresh();
}

/** It takes the place of what the server has. */
function send(open: OpenRequest, operation: string, value: WfeSubmitValue, call: Operation<[WfeSubmitValue]>) {
  const form = value.cfgFormData.Export();
  form.RemoveValue("", "Remarks");
  return replace(open, operation, value.cfgFormData.ReadString("", "Remarks"), form, () => call(value));
}

/** Its type then links the requests that it cites. */
async function store(open: OpenRequest, filled: FilledForm): Promise<boolean> {
  const value = open.submitValue(filled);
  return (await send(open, "err.wfe.save", value, open.manager.SaveFormDraft)) && open.consent("OnSave");
}

/** Also its files belong to it. */
export async function save(open: OpenRequest): Promise<boolean> {
  const arrival = open.files.upload.whenDone();
  const filled = await filledIn(open, "draft");
  if (!filled || !(await open.ensureCreated()) || !(await store(open, filled))) return false;
  // whoever stays for a file that doesn't arrive has nothing else to save
  open.request.stRemarks = open.state.remarks;
  if (filled.form) filled.form.isTouched = false;
  showInLists(open);
  return withLoadMask(arrival);
}

export async function submit(open: OpenRequest): Promise<boolean> {
  const { manager, panel } = open;
  // one that fails while the form is still being computed counts, too
  const arrival = open.files.upload.whenDone();
  const filled = await filledIn(open, "final");
  // the first file of a new request waits for the same place on the server
  if (!filled || !(await open.ensureCreated())) return false;
  if (!(await withLoadMask(arrival))) return false;
  const { type } = open;
  const value = open.submitValue(filled);
  const isAllowed = await hooks.GetEventCb(type, "BeforeSubmit")?.call(panel, value, filled.form);
  if (isAllowed === false || !(await open.consent("OnSubmit"))) return false;
  if (!(await send(open, "err.wfe.reset", value, manager.SubmitWorkFlow))) return false;
  runSafely(() => hooks.GetEventCb(type, "OnAfterSubmit")?.call(panel, undefined, filled.form));
  void panel.tellWhenFinished(value.nWfID, type, filled.form);
  showInLists(open);
  return true;
}

/** Asked before the action begins: a question that nobody answers leaves the request as it was. */
export async function mayRemove({ request, state }: OpenRequest): Promise<boolean> {
  const key = "msg.wfe.remove_confirm";
  return request.stId !== "" && !state.busy && (await askYesNo(lpk(key), lpkTip(key)));
}

export async function remove(open: OpenRequest): Promise<boolean> {
  const { stId } = open.request;
  const answer = await open.manager.RemoveWorkFlow(stId);
  // somebody else may have removed it
  if (!answer.bOk && answer.stErrId !== goneRequest) {
    open.fail("err.wfe.reset", answer);
    await showIfOver(open);
    return false;
  }
  // its files have gone with it
  open.failure = "";
  // who reads further down would still see it, and could no longer open it
  open.panel.lists.requests.remove(stId);
  open.panel.lists.renew();
  return true;
}

/** The successor opens at once, and cites the request from which it was made before anybody can leave it. */
export async function renew(open: OpenRequest): Promise<boolean> {
  const { panel } = open;
  const { stId, stToken, nScheme, nSchemeType, cfgForm } = open.request;
  const request = Object.assign(new CWorkFlow(), { stToken });
  const created = await models()
    .GetWorkFlowMgr()
    .forRequest(request)
    .CreateWorkFlow({ nWfsID: nScheme, nFromTmpl: stId });
  if (!created.bOk) return open.fail("err.wfe.reset", created);
  panel.lists.renew();
  const successor = new OpenRequest(panel, request);
  if (open.isLeft) successor.build();
  else panel.opened.show(successor);
  await panel.opened.run(successor, async () => {
    const { edited } = successor.forms;
    await edited?.isReadyToSave();
    const from = { nSchemeType, nModelWfeId: stId, cfgModelForm: cfgForm.Export() };
    hooks.DoEditWfeFromModelCallback(successor.panel, nSchemeType, from);
    if (requestsToLink(edited?.pickers ?? []).length === 0) return true;
    const filled = await successor.forms.take("draft");
    const isStored = filled !== null && (await store(successor, filled));
    // a citation that is due is input like any other
    edited!.isTouched = !isStored;
    panel.lists.renew();
    return isStored;
  });
  return true;
}
