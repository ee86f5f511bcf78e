/** Loads a conversation's latest messages and tells the server that they have been read. */
import type { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import type { RetryResult } from "../app/retry.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

const read: RetryResult = { bOk: true };
const unwanted: RetryResult = { bOk: false, isFinal: true };

export class ReadReceipts {
  private readonly mdl: CInstantMessageMgr;
  private readonly ctl: CInstantMessagerCtl;
  private readonly userId = models().GetAppMgr().GetLoginUserId();

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.ctl = ctl;
  }

  isReady = (id: string): boolean => !this.mdl.IsConJNeedRetrive(id) && !this.mdl.IsConJNeedSendAck(id);

  /** @param tell shows failures */
  async prepare(id: string, isWanted: () => boolean, tell?: typeof showFailure): Promise<RetryResult> {
    return this.isReady(id) ? read : this.mdl.queue(() => this.loadAndAcknowledge(id, isWanted, tell));
  }

  private async loadAndAcknowledge(
    stConJId: string,
    isWanted: () => boolean,
    tell?: typeof showFailure,
  ): Promise<RetryResult> {
    if (!isWanted()) return unwanted;
    if (this.mdl.IsConJNeedRetrive(stConJId)) {
      const answer = await this.mdl.RetriveMsgs({ stConJId, bShowLoadMask: Boolean(tell) });
      if (!answer.bOk) {
        tell?.("err.im.loadlist", answer);
        return answer;
      }
    }
    // the user has gone elsewhere, so don't mark the messages as read
    if (!isWanted()) return unwanted;
    if (!this.mdl.IsConJNeedSendAck(stConJId)) return read;
    const last = () => this.mdl.GetConJMsgs(stConJId).at(-1);
    const before = last();
    // messages that arrive while this request is in flight stay unread, so repeat it for them
    const answer = await this.ctl.acknowledge(stConJId);
    // fails if the user has just been removed from the group, which is reported elsewhere
    if (!answer.bOk && this.mdl.IsConJModelExist(stConJId)) tell?.("err.im.ackconj", answer);
    return answer.bOk && last() !== before ? this.loadAndAcknowledge(stConJId, isWanted, tell) : answer;
  }

  /** Like `prepare`, for a conversation that is already on the screen. Failures aren't shown. */
  async catchUp(id: string, isReading: () => boolean): Promise<RetryResult> {
    if (this.isReady(id)) return read;
    return this.mdl.queue(async () => {
      const tried = await this.loadAndAcknowledge(id, isReading);
      if (tried.bOk && isReading()) this.markShown(id);
      return tried;
    });
  }

  /** Marks the loaded messages of others as seen. */
  markShown(stConJId: string): void {
    const last = this.mdl.GetConJMsgs(stConJId).findLast(({ nFrom }) => nFrom !== this.userId);
    this.mdl.ClearConJUnReadCount({ stConJId, stUpTo: last?.stSent });
    this.mdl.MarkNeedSendAck(stConJId, false);
  }
}
