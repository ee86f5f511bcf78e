/** The history of a conversation, page by page. Also used to audit the conversations of other users. */
import { shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { shareInFlight } from "../core/shared-work.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export type HistoryPageTurn = "earlier" | "later" | "latest";

function readPageSize(): number {
  const userSettingsMgr = models().getUserSettingsMgr();
  const customPageSize =
    userSettingsMgr.getNumericClientSetting("Basic\\IMsg", "HistoryConJ_PageSize") ||
    userSettingsMgr.GetDefaultItemsPerPage();
  // with 0, even an empty page would count as full
  return customPageSize > 0 ? customPageSize : 50;
}

/**
 * Returns which buttons are enabled after a page was loaded. Auditors get no push events, so for them there may always be
 * newer messages.
 */
function findPossiblePageTurns(
  lastTurn: HistoryPageTurn | "open",
  isFull: boolean,
  isAudit: boolean,
): Record<HistoryPageTurn, boolean> {
  const possibleTurnsAfter: Record<typeof lastTurn, [earlier: boolean, later: boolean, latest: boolean]> = {
    open: isAudit ? [true, isFull, true] : [isFull, false, false],
    earlier: [isFull, true, true],
    later: [true, isFull, isFull || isAudit],
    latest: [true, false, isAudit],
  };
  const [earlier, later, latest] = possibleTurnsAfter[lastTurn];
  return { earlier, later, latest };
}

export class MessageHistory {
  readonly state = shallowReactive({
    conversation: null as CConJ | null,
    /** Id of the audited user; 0 for the user's own messages. */
    auditedUserId: 0,
    messages: [] as readonly CImMsg[],
    possiblePageTurns: { earlier: false, later: false, latest: false },
    /** How this page was reached. After "later" the view starts at its top, otherwise at its end. */
    turn: "latest" as HistoryPageTurn,
  });
  private readonly messageMgr: CInstantMessageMgr;
  private readonly pageSize = readPageSize();

  constructor(messageMgr: CInstantMessageMgr) {
    this.messageMgr = messageMgr;
  }

  /** Shows the newest page. If loading fails or the user cancels it, returns false and keeps the old state. */
  async openHistoryOf(conversation: CConJ, auditedUserId = 0, isLatest = () => true): Promise<boolean> {
    const messages = await this.loadPage(conversation, auditedUserId, { nLimit: this.pageSize });
    if (!messages || !isLatest()) return false;
    const possiblePageTurns = findPossiblePageTurns("open", messages.length >= this.pageSize, auditedUserId !== 0);
    Object.assign(this.state, {
      conversation,
      auditedUserId,
      messages,
      possiblePageTurns,
      turn: "latest",
    });
    return true;
  }

  private async loadPage(conversation: CConJ, auditedUserId: number, page: { nLimit: number; stLastMsg?: string }) {
    const pageRequest = {
      stConJId: conversation.stId,
      ...page,
      ...(auditedUserId === 0 ? {} : { nAsUID: auditedUserId }),
    };
    const response = await this.messageMgr.enqueueRequest(() => this.messageMgr.RetriveHistoryMsgs(pageRequest));
    if (response.bOk) return response.value;
    showFailure("err.im.loadlist", response);
    return null;
  }

  /** Loads another page. Further taps are ignored until it has loaded. */
  turnPage = shareInFlight(async (turn: HistoryPageTurn): Promise<void> => {
    const { conversation, auditedUserId, messages: currentMessages } = this.state;
    if (!conversation) return;
    const firstOrLastMessage =
      turn === "earlier" ? currentMessages[0] : turn === "later" ? currentMessages.at(-1) : undefined;
    // a negative limit requests earlier messages
    const nLimit = turn === "earlier" && firstOrLastMessage ? -this.pageSize : this.pageSize;
    const messages = await this.loadPage(
      conversation,
      auditedUserId,
      firstOrLastMessage ? { nLimit, stLastMsg: firstOrLastMessage.stId } : { nLimit },
    );
    if (!messages || this.state.conversation !== conversation || this.state.auditedUserId !== auditedUserId) return;
    this.state.possiblePageTurns = findPossiblePageTurns(turn, messages.length >= this.pageSize, auditedUserId !== 0);
    // keep the current page if the new one is empty, because the end is reached
    if (messages.length > 0) Object.assign(this.state, { messages, turn });
  });

  clearMessages(): void {
    this.state.messages = [];
  }
}
