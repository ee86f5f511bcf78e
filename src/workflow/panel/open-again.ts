/** What was open when the page before ended. Until now it has waited in its place; nobody has asked for it since. */
import { wish } from "../../ui/wish.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { renew } from "./filing.ts";
import type { KeptRequest } from "./kept-request.ts";
import { OpenRequest } from "./open-request.ts";
import { goneRequest } from "./request-lists.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

const quietly = { bShowLoadMask: false };
const inFront = { bIsNeedSetActive: true };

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
    else if (isWanted() && (await reopen(panel, kept, isWanted))) isWanted = wish();
  }
  // what was only looked at waits for nobody
  for (const { id, input, isRenewed } of all) if (!input && !isRenewed) panel.opened.takeWaiting(id);
  return isWanted;
}
