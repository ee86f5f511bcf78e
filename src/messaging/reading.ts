/** What it takes to read a conversation: its latest messages are here, and the server knows that they have been read. */
import type { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export class Reading {
  private readonly mdl: CInstantMessageMgr;
  private readonly ctl: CInstantMessagerCtl;
  private readonly userId = models().GetAppMgr().GetLoginUserId();

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.ctl = ctl;
  }

  isReady = (id: string): boolean => !this.mdl.IsConJNeedRetrive(id) && !this.mdl.IsConJNeedSendAck(id);

  /** One task of the manager's queue; false after a failure, which `tell` hears of, and when nobody waits any longer. */
  async prepare(stConJId: string, isWanted: () => boolean, tell?: typeof showFailure): Promise<boolean> {
    if (!isWanted()) return false;
    if (this.mdl.IsConJNeedRetrive(stConJId)) {
      const answer = await this.mdl.RetriveMsgs({ stConJId, bShowLoadMask: Boolean(tell) });
      if (!answer.bOk) {
        tell?.("err.im.loadlist", answer);
        return false;
      }
    }
    // what nobody will see doesn't count as read
    if (!isWanted()) return false;
    if (!this.mdl.IsConJNeedSendAck(stConJId)) return true;
    const last = () => this.mdl.GetConJMsgs(stConJId).at(-1);
    const before = last();
    // the server takes what came meanwhile for unread
    const answer = await this.ctl.acknowledge(stConJId);
    // who has been taken out of a group has nothing to read there
    if (!answer.bOk && this.mdl.IsConJModelExist(stConJId)) tell?.("err.im.ackconj", answer);
    return answer.bOk && (last() === before || this.prepare(stConJId, isWanted, tell));
  }

  /** The conversation shows already; its reader may leave it meanwhile, and hears of no failure. */
  async catchUp(id: string, isReading: () => boolean): Promise<void> {
    if (this.isReady(id)) return;
    if ((await this.mdl.inTurn(() => this.prepare(id, isReading))) && isReading()) this.seen(id);
  }

  /** What the others wrote, as far as it is here: more may be on its way. */
  seen(stConJId: string): void {
    const last = this.mdl.GetConJMsgs(stConJId).findLast(({ nFrom }) => nFrom !== this.userId);
    this.mdl.ClearConJUnReadCount({ stConJId, stUpTo: last?.stSent });
    this.mdl.MarkNeedSendAck(stConJId, false);
  }
}
