/** Messages: what they ask of the server. Files are sent by `FileUpload`, and `GroupCalls` changes groups. */
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, ReadTime } from "../core/date-time.ts";
import { type Fields, qword, text } from "../core/record.ts";
import { guarded } from "../core/rethrow.ts";
import { inTurn } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";
import type { Answer, Callback, Quiet } from "../model/service.ts";
import { CConJ, CImMsg, type ConJId } from "./conversation.ts";
import { ConversationLists, told } from "./conversation-lists.ts";
import { asked, messagePage } from "./records.ts";
import type { Unread } from "./unread.ts";

type Page = Fields<typeof messagePage>;

declare global {
  interface ModuleModels {
    /** Comes after the main list. */
    GetInstantMessageMgr(): CInstantMessageMgr;
  }
}

export interface HistoryPage extends Quiet {
  stConJId: ConJId;
  /** Below 0: older than `stLastMsg`, else newer; without that, the newest. */
  nLimit: number;
  stLastMsg?: string;
  /** Only what was sent before this time. */
  stBefore?: string;
  /** Another user, whose messages are read. */
  nAsUID?: number;
}

/** A text whose answer got lost; one that is there stands for one. */
function hasArrived({ stKnown, nFrom, stBody }: CImMsg, news: CImMsg[]): boolean {
  const isIt = (one: CImMsg) => one.nFrom === nFrom && one.stBody === stBody && BigInt(one.stSent) > BigInt(stKnown);
  const place = stKnown === "" ? -1 : news.findIndex(isIt);
  return place >= 0 && news.splice(place, 1).length > 0;
}

export class CInstantMessageMgr extends ConversationLists {
  /** One request after the other: the next task waits for what this one gives. */
  readonly inTurn = inTurn();
  /** The last page of each conversation, by its id: one's own, and those of others. */
  private readonly historyPages = new Map<string, readonly CImMsg[]>();
  private readonly auditPages = new Map<string, readonly CImMsg[]>();
  private fetchedPage: readonly CImMsg[] = [];

  // ---- messages ----

  private readonly askMessages = this.request("POST GetMsgs", asked.messages, messagePage);

  /** The latest ones. What was sent or came while they were on their way stays, and so does what has yet to be sent. */
  async RetriveMsgs(o: Quiet & { stConJId: ConJId }, fnCb?: Callback | null, scope?: unknown) {
    const stConJId = String(o.stConJId);
    const before = new Set(this.GetConJMsgs(stConJId));
    const { unread } = this.recent(stConJId) ?? new CConJ(stConJId);
    const answer = await this.askMessages({ ...o, stConJId, nLimit: this.nMaxMsgs });
    const conj = this.recent(stConJId);
    if (answer.bOk && conj) {
      this.refill(conj, answer.value, before);
      this.countFetched(conj, answer.value, unread);
    }
    return told(answer, fnCb, scope);
  }

  /** The server takes them for read. Whether anybody sees them, the screen knows. */
  private countFetched(conj: CConJ, { messages, nDstUnread }: Page, before: Unread): void {
    const last = messages.at(-1)?.stSent ?? "0";
    const own = models().GetAppMgr().GetLoginUserId();
    const others = messages.filter(({ nFrom }) => nFrom !== own).map(({ stSent }) => stSent);
    conj.unread = conj.unread.fetched(before, last, others);
    conj.dstUnread = conj.dstUnread.counted(nDstUnread, last);
  }

  private refill(conj: CConJ, page: Page, before: ReadonlySet<CImMsg>): void {
    const fetched = page.messages.map((row) => this.hold(CImMsg.read(row)));
    const news = fetched.filter((one) => !before.has(one));
    const isFetched = (message: CImMsg) =>
      fetched.some((one) => one === message || (one.attachment !== "" && one.attachment === message.attachment)) ||
      hasArrived(message, news);
    const late = conj.giMsgs.filter((message) => !isFetched(message) && (message.bSendFailure || !before.has(message)));
    const sent = late.filter(({ bSendFailure }) => !bSendFailure);
    conj.giMsgs = [...fetched, ...late];
    conj.bNeedRetrive = false;
    conj.bNeedSendAck = sent.some(({ nFrom }) => nFrom !== models().GetAppMgr().GetLoginUserId());
  }

  private readonly askHistoryMsgs = this.request("POST GetHistoryMsgs", asked.history, messagePage);

  async RetriveHistoryMsgs(o: HistoryPage, fnCb?: Callback | null, scope?: unknown) {
    const stConJId = String(o.stConJId);
    const answer = await this.askHistoryMsgs({ ...o, stConJId });
    if (answer.bOk) {
      const page = answer.value.messages.map((row) => this.hold(CImMsg.read(row)));
      // beyond the last page that one goes on showing
      if (page.length > 0) this.fetchedPage = page;
      (o.nAsUID === undefined ? this.historyPages : this.auditPages).set(stConJId, page);
    }
    return told(answer, fnCb, scope);
  }
  RetriveAuditUserMsgs = (o: HistoryPage & { nAsUID: number }, fnCb?: Callback | null, scope?: unknown) =>
    this.RetriveHistoryMsgs(o, fnCb, scope);

  GetHistoryConJMsgs = (id: ConJId): readonly CImMsg[] => this.historyPages.get(String(id)) ?? [];
  GetAuditUserConJMsgs = (id: ConJId): readonly CImMsg[] => this.auditPages.get(String(id)) ?? [];

  GetConJMsgPicsAndActivePicIndex(o: { bIsFromHistory?: boolean; stActiveAttId: string; stConJId: ConJId }) {
    return this.picturesOf(o.bIsFromHistory ? this.fetchedPage : this.GetConJMsgs(o.stConJId), o.stActiveAttId);
  }

  private readonly askSend = this.request("POST SendTxt", asked.text, { stId: text("ID"), stSent: qword("Time") });

  /** Whatever comes of it, there is a message; with the token of an earlier try it is the same one. */
  async SendTxt(
    o: { nFrom: number; stConJId: ConJId; stMsg: string; stToken?: string },
    fnCb?: (message: CImMsg, bOk: boolean, stErrId: string) => void,
    scope?: unknown,
  ): Promise<{ iMsg: CImMsg; answer: Answer<unknown> }> {
    const { nFrom, stMsg, stToken = makeToken() } = o;
    const stTo = String(o.stConJId);
    const answer = await this.askSend({ stConJId: stTo, stMsg, stToken, bShowLoadMask: false });
    const { stId, stSent } = answer.bOk ? answer.value : { stId: makeToken(), stSent: "" };
    const iMsg = new CImMsg(stId, new CConfig());
    iMsg.AssignFrom({ nFrom, stTo, stTime: ReadTime(stSent || null) || GetNowDateTime(), stBody: stMsg });
    Object.assign(iMsg, { stToken, stSent });
    guarded(() => fnCb?.call(scope as never, iMsg, answer.bOk, answer.bOk ? "" : answer.stErrId));
    return { iMsg, answer };
  }

  private readonly askAck = this.request("PUT Ack", { stConJId: qword("ConJ") }, { stUpTo: qword("Time") });
  /** The user has read the conversation up to now; the server takes what came meanwhile for read, too. */
  AckConj = async (o: { stConJId: ConJId }, fnCb?: Callback | null, scope?: unknown) => {
    const before = this.recent(o.stConJId)?.unread;
    const answer = await this.askAck({ stConJId: String(o.stConJId), bShowLoadMask: false });
    const conj = this.recent(o.stConJId);
    if (answer.bOk && conj && before) conj.unread = conj.unread.fetched(before, answer.value.stUpTo);
    return told(answer, fnCb, scope);
  };
}
