/**
 * Requests open again as the page before has left them: at the start, or when their author opens them. But for files that
 * were on their way, the server gets nothing of it until they save.
 */
import { startNavigation } from "../../ui/pending-navigation.ts";
import { restoredInput } from "../forms/form-input.ts";
import { CWorkFlow } from "../model/workflow.ts";
import type { Input, KeptRequest } from "./begun-request.ts";
import { hasArrived, isStillMeant } from "./elsewhere.ts";
import { renew } from "./filing.ts";
import { OpenRequest } from "./open-request.ts";
import { type EditOptions, inFront } from "./open-requests.ts";
import { goneRequest } from "./request-lists.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/** Opens a request for its user, with what waits of it: its files go on by themselves. */
export async function showWithInput({ opened }: CWorkFlowPanel, open: OpenRequest, o: EditOptions): Promise<void> {
  const { request, isNew } = open;
  const kept = open.hasInput ? undefined : opened.waiting.find(({ id }) => id === request.stId);
  const counts = async ({ over, words }: Input) => {
    // an earlier client has kept only the step
    const known = { ...open.known, ...over };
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
  const input = isMeant ? kept?.input : null;
  if (input?.form) restoredInput.set(request, input.form);
  opened.show(open, o);
  if (kept && input) fillIn(open, kept, input);
  open.files.upload.resume(kept?.files);
}

function fillIn(
  { isNew, canEdit, forms, state }: OpenRequest,
  { scheme, result }: KeptRequest,
  { words }: Input,
): void {
  state[canEdit ? "remarks" : "comments"] = words;
  state.result = result;
  if (!isNew || scheme === 0) return;
  forms.cmbScheme.SetValue({ value: scheme });
  // nobody is kept from what they do meanwhile
  void forms.chooseScheme({ bShowLoadMask: false });
}

// ---- at the start: nobody has asked for it since ----

const quietly = { bShowLoadMask: false };

/** The server may have made it at the last tap: then the same token gives that one. */
async function findPlace({ mdlWorkFlow, lists }: CWorkFlowPanel, kept: KeptRequest): Promise<void> {
  if (kept.id !== "" || !kept.isSent) return;
  const request = Object.assign(new CWorkFlow(), { stToken: kept.token });
  const answer = await mdlWorkFlow.forRequest(request).CreateWorkFlow({ nWfsID: kept.scheme, ...quietly });
  if (!answer.bOk) return;
  kept.id = request.stId;
  lists.renew();
}

/** null when it can't be read: then it goes on waiting, unless it is no more. */
async function read({ mdlWorkFlow, opened }: CWorkFlowPanel, id: string): Promise<CWorkFlow | null> {
  const answer = await mdlWorkFlow.LoadForView(id, quietly);
  if (answer.bOk) return answer.value;
  if (answer.stErrId === goneRequest) opened.takeWaiting(id);
  return null;
}

/** With the same token there is one successor, and it cites this one before it can be sent: also for who has gone on. */
async function goOnRenewing(panel: CWorkFlowPanel, { id, token }: KeptRequest, isWanted: () => boolean): Promise<void> {
  const request = await read(panel, id);
  if (!request) return;
  if (!request.stReferencedBy) {
    const open = new OpenRequest(panel, Object.assign(request, { stToken: token }));
    if (isWanted()) panel.opened.show(open, inFront);
    await panel.opened.run(open, renew);
  }
  panel.opened.takeWaiting(id);
}

/** Says whether it shows. */
async function reopen(panel: CWorkFlowPanel, kept: KeptRequest, isWanted: () => boolean): Promise<boolean> {
  const { id, area, isDeciding, result } = kept;
  if (id === "") {
    await panel.OnEditWfe("", inFront);
  } else {
    const request = await read(panel, id);
    if (!request || !isWanted()) return false;
    await panel.view(request, inFront, isWanted);
  }
  // an open question loses nothing
  if (panel.card === "main" || panel.iCurWf.stId !== id || panel.opened.waiting.includes(kept)) return false;
  if (area === "diz") panel.ActiveDiz();
  if (result !== null) panel.shown.choose(result);
  if (isDeciding && panel.iCurWf.SelectStateCanManage()) panel.ActiveApprove();
  return true;
}

/** For who still waits for it; says whether they wait for more. */
export async function openAgain(panel: CWorkFlowPanel, isFree: () => boolean): Promise<() => boolean> {
  const all = [...panel.opened.waiting];
  let isWanted = isFree;
  await Promise.all(all.map((kept) => findPlace(panel, kept)));
  for (const kept of all) {
    if (kept.isRenewed) await goOnRenewing(panel, kept, isWanted);
    else if (isWanted() && (await reopen(panel, kept, isWanted))) isWanted = startNavigation();
  }
  // what was only looked at waits for nobody
  for (const { id, input, isRenewed } of all) if (!input && !isRenewed) panel.opened.takeWaiting(id);
  return isWanted;
}
