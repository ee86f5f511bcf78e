/** Loads a conversation's latest messages and tells the server that they have been read. */
import type { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import type { RetryResult } from "../app/retry.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

const read: RetryResult = { bOk: true };
const cancelled: RetryResult = { bOk: false, isFinal: true };

export class ReadReceipts {
  private readonly mdl: CInstantMessageMgr;
  private readonly ctl: CInstantMessagerCtl;
  private readonly userId = models().GetAppMgr().GetLoginUserId();

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.ctl = ctl;
  }

  isReady = (id: string): boolean => !this.mdl.IsConJNeedRetrive(id) && !this.mdl.IsConJNeedSendAck(id);

  /** Loads and acknowledges the messages before a conversation opens. The load mask shows only if `onFailure` is given. */
  async prepare(id: string, mayContinue: () => boolean, onFailure?: typeof showFailure): Promise<RetryResult> {
    return this.isReady(id) ? read : this.mdl.queue(() => this.loadAndAcknowledge(id, mayContinue, onFailure));
  }

  private async loadAndAcknowledge(
    stConJId: string,
    mayContinue: () => boolean,
    onFailure?: typeof showFailure,
  ): Promise<RetryResult> {
    if (!mayContinue()) return cancelled;
    if (this.mdl.IsConJNeedRetrive(stConJId)) {
      const response = await this.mdl.RetriveMsgs({ stConJId, bShowLoadMask: Boolean(onFailure) });
      if (!response.bOk) {
        onFailure?.("err.im.loadlist", response);
        return response;
      }
    }
    // the user has cancelled the opening, so don't mark the messages as read
    if (!mayContinue()) return cancelled;
    if (!this.mdl.IsConJNeedSendAck(stConJId)) return read;
    const last = () => this.mdl.GetConJMsgs(stConJId).at(-1);
    const before = last();
    // this request doesn't include messages that arrive while it is in flight, so it is repeated for them below
    const response = await this.ctl.acknowledge(stConJId);
    // if the user has just been removed from the group, `lostGroup` reports that
    if (!response.bOk && this.mdl.IsConJModelExist(stConJId)) onFailure?.("err.im.ackconj", response);
    return response.bOk && last() !== before ? this.loadAndAcknowledge(stConJId, mayContinue, onFailure) : response;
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
