/** Loads a conversation's latest messages and tells the server that they have been read. */
import type { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import type { RetryResult } from "../app/retry.ts";
import type { CInstantMessagerCtl } from "./controller.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

const successResult: RetryResult = { bOk: true };
const cancelledResult: RetryResult = { bOk: false, isFinal: true };

export class ReadReceipts {
  private readonly messageMgr: CInstantMessageMgr;
  private readonly controller: CInstantMessagerCtl;
  private readonly userId = models().getLoggedInUserMgr().GetLoginUserId();

  constructor(messageMgr: CInstantMessageMgr, controller: CInstantMessagerCtl) {
    this.messageMgr = messageMgr;
    this.controller = controller;
  }

  isConversationUpToDate = (id: string): boolean =>
    !this.messageMgr.mustLoadMessages(id) && !this.messageMgr.mustReportAsRead(id);

  /** Loads and acknowledges the messages before a conversation opens. The load mask shows only if `onFailure` is given. */
  async loadMessagesBeforeOpening(
    id: string,
    mayContinue: () => boolean,
    onFailure?: typeof showFailure,
  ): Promise<RetryResult> {
    return this.isConversationUpToDate(id)
      ? successResult
      : this.messageMgr.enqueueRequest(() => this.loadAndAcknowledgeMessages(id, mayContinue, onFailure));
  }

  private async loadAndAcknowledgeMessages(
    stConJId: string,
    mayContinue: () => boolean,
    onFailure?: typeof showFailure,
  ): Promise<RetryResult> {
    if (!mayContinue()) return cancelledResult;
    if (this.messageMgr.mustLoadMessages(stConJId)) {
      const response = await this.messageMgr.RetriveMsgs({ stConJId, bShowLoadMask: Boolean(onFailure) });
      if (!response.bOk) {
        onFailure?.("err.im.loadlist", response);
        return response;
      }
    }
    // the user has cancelled the opening, so don't mark the messages as read
    if (!mayContinue()) return cancelledResult;
    if (!this.messageMgr.mustReportAsRead(stConJId)) return successResult;
    const getLastMessage = () => this.messageMgr.GetConJMsgs(stConJId).at(-1);
    const previousLastMessage = getLastMessage();
    // repeated below for messages that arrive while this request is in flight, because it may not include them
    const response = await this.controller.acknowledgeConversation(stConJId);
    // if the user has just been removed from the group, `onRemovedFromGroup` reports that
    if (!response.bOk && this.messageMgr.isRecentConversation(stConJId)) onFailure?.("err.im.ackconj", response);
    return response.bOk && getLastMessage() !== previousLastMessage
      ? this.loadAndAcknowledgeMessages(stConJId, mayContinue, onFailure)
      : response;
  }

  /** Like `loadMessagesBeforeOpening`, for a conversation that is already on the screen. Failures aren't shown. */
  async loadMissedMessages(id: string, isVisible: () => boolean): Promise<RetryResult> {
    if (this.isConversationUpToDate(id)) return successResult;
    return this.messageMgr.enqueueRequest(async () => {
      const loadResult = await this.loadAndAcknowledgeMessages(id, isVisible);
      if (loadResult.bOk && isVisible()) this.markLoadedAsSeen(id);
      return loadResult;
    });
  }

  /** Marks the loaded messages of others as seen. */
  markLoadedAsSeen(stConJId: string): void {
    const lastMessageFromOthers = this.messageMgr.GetConJMsgs(stConJId).findLast(({ nFrom }) => nFrom !== this.userId);
    this.messageMgr.markAsRead({ stConJId, stUpTo: lastMessageFromOthers?.stSent });
    this.messageMgr.setMustReportAsRead(stConJId, false);
  }
}
