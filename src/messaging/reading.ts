/** What it takes to read a conversation: its latest messages are here, and the server knows that they have been read. */
import type { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import type { Tried } from "../app/retry.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

const read: Tried = { bOk: true };
const unwanted: Tried = { bOk: false, isFinal: true };

export class Reading {
  private readonly mdl: CInstantMessageMgr;
  private readonly ctl: CInstantMessagerCtl;
  private readonly userId = models().GetAppMgr().GetLoginUserId();

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.ctl = ctl;
  }

  isReady = (id: string): boolean => !this.mdl.IsConJNeedRetrive(id) && !this.mdl.IsConJNeedSendAck(id);

  /** `tell` hears of a failure. */
  async prepare(id: string, isWanted: () => boolean, tell?: typeof showFailure): Promise<Tried> {
    return this.isReady(id) ? read : this.mdl.inTurn(() => this.readOn(id, isWanted, tell));
  }

  private async readOn(stConJId: string, isWanted: () => boolean, tell?: typeof showFailure): Promise<Tried> {
    if (!isWanted()) return unwanted;
    if (this.mdl.IsConJNeedRetrive(stConJId)) {
      const answer = await this.mdl.RetriveMsgs({ stConJId, bShowLoadMask: Boolean(tell) });
      if (!answer.bOk) {
        tell?.("err.im.loadlist", answer);
        return answer;
      }
    }
    // what nobody will see doesn't count as read
    if (!isWanted()) return unwanted;
    if (!this.mdl.IsConJNeedSendAck(stConJId)) return read;
    const last = () => this.mdl.GetConJMsgs(stConJId).at(-1);
    const before = last();
    // the server takes what came meanwhile for unread
    const answer = await this.ctl.acknowledge(stConJId);
    // who has been taken out of a group has nothing to read there
    if (!answer.bOk && this.mdl.IsConJModelExist(stConJId)) tell?.("err.im.ackconj", answer);
    return answer.bOk && last() !== before ? this.readOn(stConJId, isWanted, tell) : answer;
  }

  /** The conversation shows already; its reader may leave it meanwhile, and hears of no failure. */
  async catchUp(id: string, isReading: () => boolean): Promise<Tried> {
    if (this.isReady(id)) return read;
    return this.mdl.inTurn(async () => {
      const tried = await this.readOn(id, isReading);
      if (tried.bOk && isReading()) this.seen(id);
      return tried;
    });
  }

  /** What the others wrote, as far as it is here: more may be on its way. */
  seen(stConJId: string): void {
    const last = this.mdl.GetConJMsgs(stConJId).findLast(({ nFrom }) => nFrom !== this.userId);
    this.mdl.ClearConJUnReadCount({ stConJId, stUpTo: last?.stSent });
    this.mdl.MarkNeedSendAck(stConJId, false);
  }
}
