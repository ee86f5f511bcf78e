/** The history of a conversation, page by page. Also used to audit the conversations of other users. */
import { shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { shareInFlight } from "../core/shared-work.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export type PageTurn = "earlier" | "later" | "latest";

function pageSize(): number {
  const settings = models().GetBrowserMgr();
  const size = settings.GetCustDWord("Basic\\IMsg", "HistoryConJ_PageSize") || settings.GetDefaultItemsPerPage();
  // with 0, even an empty page would count as full
  return size > 0 ? size : 50;
}

/**
 * Returns which buttons are enabled after a page was loaded. Auditors get no push events, so for them there may always be
 * newer messages.
 */
function findPossibleTurns(from: PageTurn | "open", isFull: boolean, isAudit: boolean): Record<PageTurn, boolean> {
  const enabled = {
    open: isAudit ? [true, isFull, true] : [isFull, false, false],
    earlier: [isFull, true, true],
    later: [true, isFull, isFull || isAudit],
    latest: [true, false, isAudit],
  } satisfies Record<typeof from, [boolean, boolean, boolean]>;
  const [earlier, later, latest] = enabled[from];
  return { earlier, later, latest };
}

export class History {
  readonly state = shallowReactive({
    conversation: null as CConJ | null,
    /** Id of the audited user; 0 for the user's own messages. */
    auditedUserId: 0,
    messages: [] as readonly CImMsg[],
    possibleTurns: { earlier: false, later: false, latest: false },
    /** How this page was reached. After "later" the view starts at its top, otherwise at its end. */
    turn: "latest" as PageTurn,
  });
  private readonly manager: CInstantMessageMgr;
  private readonly size = pageSize();

  constructor(manager: CInstantMessageMgr) {
    this.manager = manager;
  }

  /** Shows the newest page. If loading fails or the user cancels it, returns false and keeps the old state. */
  async open(conversation: CConJ, auditedUserId = 0, isLatest = () => true): Promise<boolean> {
    const messages = await this.load(conversation, auditedUserId, { nLimit: this.size });
    if (!messages || !isLatest()) return false;
    const possibleTurns = findPossibleTurns("open", messages.length >= this.size, auditedUserId !== 0);
    Object.assign(this.state, { conversation, auditedUserId, messages, possibleTurns, turn: "latest" });
    return true;
  }

  private async load(conversation: CConJ, auditedUserId: number, page: { nLimit: number; stLastMsg?: string }) {
    const wanted = { stConJId: conversation.stId, ...page, ...(auditedUserId === 0 ? {} : { nAsUID: auditedUserId }) };
    const response = await this.manager.queue(() => this.manager.RetriveHistoryMsgs(wanted));
    if (response.bOk) return response.value;
    showFailure("err.im.loadlist", response);
    return null;
  }

  /** Loads another page. Further taps are ignored until it has loaded. */
  turnPage = shareInFlight(async (turn: PageTurn): Promise<void> => {
    const { conversation, auditedUserId, messages: shown } = this.state;
    if (!conversation) return;
    const edge = turn === "earlier" ? shown[0] : turn === "later" ? shown.at(-1) : undefined;
    const nLimit = turn === "earlier" && edge ? -this.size : this.size;
    const messages = await this.load(conversation, auditedUserId, edge ? { nLimit, stLastMsg: edge.stId } : { nLimit });
    if (!messages || this.state.conversation !== conversation || this.state.auditedUserId !== auditedUserId) return;
    this.state.possibleTurns = findPossibleTurns(turn, messages.length >= this.size, auditedUserId !== 0);
    // keep the current page if the new one is empty, because the end is reached
    if (messages.length > 0) Object.assign(this.state, { messages, turn });
  });

  ClearHistoryMsg(): void {
    this.state.messages = [];
  }
}
