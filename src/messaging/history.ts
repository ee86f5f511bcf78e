/** The stored messages of one conversation, page by page: one's own, or those of a user whom one may audit. */
import { shallowReactive } from "vue";
import { showFailure } from "../app/boxes.ts";
import { models } from "../app/models.ts";
import { shareInFlight } from "../core/shared-work.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";

export type Turn = "earlier" | "later" | "latest";

function pageSize(): number {
  const settings = models().GetBrowserMgr();
  const size = settings.GetCustDWord("Basic\\IMsg", "HistoryConJ_PageSize") || settings.GetDefaultItemsPerPage();
  // a page of nothing would never end
  return size > 0 ? size : 50;
}

/** Where one can go on from a page, by the way to it. Auditors hear of nothing new: to them the latest page may have more. */
function waysOn(from: Turn | "open", isFull: boolean, isAudit: boolean): Record<Turn, boolean> {
  const ways = {
    open: isAudit ? [true, isFull, true] : [isFull, false, false],
    earlier: [isFull, true, true],
    later: [true, isFull, isFull || isAudit],
    latest: [true, false, isAudit],
  } satisfies Record<typeof from, [boolean, boolean, boolean]>;
  const [earlier, later, latest] = ways[from];
  return { earlier, later, latest };
}

export class History {
  readonly state = shallowReactive({
    conj: null as CConJ | null,
    /** Whose messages they are, when not one's own. */
    audited: 0,
    messages: [] as readonly CImMsg[],
    can: { earlier: false, later: false, latest: false },
    /** How the page was turned last: after "later" one reads on from its top. */
    turn: "latest" as Turn,
  });
  private readonly mdl: CInstantMessageMgr;
  private readonly size = pageSize();

  constructor(mdl: CInstantMessageMgr) {
    this.mdl = mdl;
  }

  /** On its newest page; false when that cannot be had or nobody waits for it, and then the page before stays. */
  async open(conj: CConJ, audited = 0, isWanted = () => true): Promise<boolean> {
    const messages = await this.load(conj, audited, { nLimit: this.size });
    if (!messages || !isWanted()) return false;
    const can = waysOn("open", messages.length >= this.size, audited !== 0);
    Object.assign(this.state, { conj, audited, messages, can, turn: "latest" });
    return true;
  }

  private async load(conj: CConJ, audited: number, page: { nLimit: number; stLastMsg?: string }) {
    const wanted = { stConJId: conj.stId, ...page, ...(audited === 0 ? {} : { nAsUID: audited }) };
    const answer = await this.mdl.inTurn(() => this.mdl.RetriveHistoryMsgs(wanted));
    if (answer.bOk) return answer.value;
    showFailure("err.im.loadlist", answer);
    return null;
  }

  /** One at a time. */
  turnPage = shareInFlight(async (turn: Turn): Promise<void> => {
    const { conj, audited, messages: shown } = this.state;
    if (!conj) return;
    const edge = turn === "earlier" ? shown[0] : turn === "later" ? shown.at(-1) : undefined;
    const nLimit = turn === "earlier" && edge ? -this.size : this.size;
    const messages = await this.load(conj, audited, edge ? { nLimit, stLastMsg: edge.stId } : { nLimit });
    if (!messages || this.state.conj !== conj || this.state.audited !== audited) return;
    this.state.can = waysOn(turn, messages.length >= this.size, audited !== 0);
    // beyond the last page the last one stays
    if (messages.length > 0) Object.assign(this.state, { messages, turn });
  });

  ClearHistoryMsg(): void {
    this.state.messages = [];
  }
}
