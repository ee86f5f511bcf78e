/** What it takes to read a conversation: its latest messages are here, and the server knows that they have been read. */
import { showFailure } from "../app/boxes.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export class Reading {
  private readonly mdl: CInstantMessageMgr;
  private readonly ctl: CInstantMessagerCtl;

  constructor(mdl: CInstantMessageMgr, ctl: CInstantMessagerCtl) {
    this.mdl = mdl;
    this.ctl = ctl;
  }

  isReady = (id: string): boolean => !this.mdl.IsConJNeedRetrive(id) && !this.mdl.IsConJNeedSendAck(id);

  /** One task of the manager's queue; false after a failure, which has been told. */
  async prepare(stConJId: string): Promise<boolean> {
    if (this.mdl.IsConJNeedRetrive(stConJId)) {
      const answer = await this.mdl.RetriveMsgs({ stConJId });
      if (!answer.bOk) {
        showFailure("err.im.loadlist", answer);
        return false;
      }
    }
    if (!this.mdl.IsConJNeedSendAck(stConJId)) return true;
    const last = () => this.mdl.GetConJMsgs(stConJId).at(-1);
    const before = last();
    // the server takes what came meanwhile for unread
    return (await this.ctl.acknowledge(stConJId)) && (last() === before || this.prepare(stConJId));
  }

  /** The conversation shows already. */
  async catchUp(id: string): Promise<void> {
    if (!this.isReady(id) && (await this.mdl.AppendTask(() => this.prepare(id)))) this.seen(id);
  }

  seen(stConJId: string): void {
    this.mdl.ClearConJUnReadCount({ stConJId });
    this.mdl.MarkNeedSendAck(stConJId, false);
  }
}
