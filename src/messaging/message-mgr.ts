/** Loads and sends messages. Files are sent by `FileUpload`; `GroupRequests` changes groups. */
import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, ReadTime } from "../core/date-time.ts";
import { qword, readColumns, text, type ValuesOf } from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { makeSerialQueue } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";
import type { Operation, RequestOptions, Result } from "../model/service.ts";
import { CConJ, CImMsg, type ConversationId } from "./conversation.ts";
import { ConversationRequests } from "./conversation-requests.ts";
import { kindOf } from "./message-text.ts";
import { messagePageColumns, requestColumns } from "./records.ts";
import type { UnreadCount } from "./unread.ts";

type LoadedPage = ValuesOf<typeof messagePageColumns>;

declare global {
  interface ModuleModels {
    /** Missing until the main list has loaded. */
    GetInstantMessageMgr(): CInstantMessageMgr;
  }
}

export interface HistoryPageRequest extends RequestOptions {
  stConJId: ConversationId;
  /** Negative: messages before `stLastMsg`; positive: after it. Without `stLastMsg`, the newest. */
  nLimit: number;
  stLastMsg?: string;
  /** Only messages sent before this time. */
  stBefore?: string;
  /** Id of the audited user. */
  nAsUID?: number;
}

/**
 * Returns true if a failed text is among the newly received messages, so it did arrive. Removes the found message from
 * `received`, because it can match only one failed text.
 */
function hasArrived({ stKnown, nFrom, stBody }: CImMsg, received: CImMsg[]): boolean {
  const isSame = (one: CImMsg) => one.nFrom === nFrom && one.stBody === stBody && BigInt(one.stSent) > BigInt(stKnown);
  const index = stKnown === "" ? -1 : received.findIndex(isSame);
  return index >= 0 && received.splice(index, 1).length > 0;
}

export class CInstantMessageMgr extends ConversationRequests {
  /** Runs requests one after the other, because each depends on the state that the previous one leaves. */
  readonly enqueue = makeSerialQueue();
  /** The last loaded history page of each conversation, by its id. `auditPages` has those of audited users. */
  private readonly historyPages = new Map<string, readonly CImMsg[]>();
  private readonly auditPages = new Map<string, readonly CImMsg[]>();
  private fetchedPage: readonly CImMsg[] = [];

  // ---- messages ----

  /** Loads the latest messages. Keeps messages that arrived while the request was in flight, and failed ones. */
  RetriveMsgs: Operation<[RequestOptions & { stConJId: ConversationId }]> = (o, ...rest) => {
    const stConJId = String(o.stConJId);
    const before = new Set(this.GetConJMsgs(stConJId));
    const { unreadCount } = this.findRecent(stConJId) ?? new CConJ(stConJId);
    const ask = this.request("POST GetMsgs", requestColumns.messages, (response) => {
      const conversation = this.findRecent(stConJId);
      if (!conversation) return;
      const page = readColumns(messagePageColumns, response);
      this.refill(conversation, page, before);
      this.countFetched(conversation, page, unreadCount);
    });
    return ask({ ...o, stConJId, nLimit: this.maxMessageCount }, ...rest);
  };

  /** Updates the counts after a fetch. The server marks fetched messages as read, but the user may not have seen them. */
  private countFetched(conversation: CConJ, { messages, nDstUnread }: LoadedPage, before: UnreadCount): void {
    const last = messages.at(-1)?.stSent ?? "0";
    const userId = models().GetAppMgr().GetLoginUserId();
    const others = messages.filter(({ nFrom }) => nFrom !== userId).map(({ stSent }) => stSent);
    conversation.unreadCount = conversation.unreadCount.applyFetchedMessages(before, last, others);
    conversation.unreadByOthers = conversation.unreadByOthers.applyServerCount(nDstUnread, last);
  }

  private refill(conversation: CConJ, page: LoadedPage, before: ReadonlySet<CImMsg>): void {
    const fetched = page.messages.map((row) => this.mergeMessage(CImMsg.fromRecord(row)));
    const received = fetched.filter((one) => !before.has(one));
    const isFetched = (message: CImMsg) =>
      fetched.some(
        (one) => one === message || (one.attachmentId !== "" && one.attachmentId === message.attachmentId),
      ) || hasArrived(message, received);
    const kept = conversation.giMsgs.filter(
      (message) => !isFetched(message) && (message.bSendFailure || !before.has(message)),
    );
    const sent = kept.filter(({ bSendFailure }) => !bSendFailure);
    conversation.giMsgs = [...fetched, ...kept];
    conversation.bNeedRetrive = false;
    conversation.bNeedSendAck = sent.some(({ nFrom }) => nFrom !== models().GetAppMgr().GetLoginUserId());
  }

  private readonly askHistory = this.request(
    "POST GetHistoryMsgs",
    requestColumns.history,
    (response, { stConJId, nAsUID }) => {
      const page = readColumns(messagePageColumns, response).messages.map((row) =>
        this.mergeMessage(CImMsg.fromRecord(row)),
      );
      // an empty page means that the end is reached, so the previous page stays on the screen
      if (page.length > 0) this.fetchedPage = page;
      (nAsUID === undefined ? this.historyPages : this.auditPages).set(stConJId, page);
      return page;
    },
  );
  RetriveHistoryMsgs: Operation<[HistoryPageRequest], CImMsg[]> = (o, ...rest) =>
    this.askHistory({ ...o, stConJId: String(o.stConJId) }, ...rest);
  RetriveAuditUserMsgs = this.RetriveHistoryMsgs;

  GetHistoryConJMsgs = (id: ConversationId): readonly CImMsg[] => this.historyPages.get(String(id)) ?? [];
  GetAuditUserConJMsgs = (id: ConversationId): readonly CImMsg[] => this.auditPages.get(String(id)) ?? [];

  /** Returns the pictures of a conversation or history page for the picture viewer, and the index of the tapped one. */
  GetConJMsgPicsAndActivePicIndex(o: { bIsFromHistory?: boolean; stActiveAttId: string; stConJId: ConversationId }) {
    const messages = o.bIsFromHistory ? this.fetchedPage : this.GetConJMsgs(o.stConJId);
    const ids = messages.filter((one) => kindOf(one) === "picture").map(({ attachmentId }) => attachmentId);
    const giPics = ids.map((id) => ({ src: attachmentUrl(id) }));
    return { giPics, nActiveIndex: Math.max(0, ids.indexOf(o.stActiveAttId)) };
  }

  private readonly askSend = this.request("POST SendTxt", requestColumns.text, {
    stId: text("ID"),
    stSent: qword("Time"),
  });

  /** Returns a message even if sending fails. To retry, pass the same token: the server then creates no second message. */
  async SendTxt(
    o: { nFrom: number; stConJId: ConversationId; stMsg: string; stToken?: string },
    fnCb?: (message: CImMsg, bOk: boolean, stErrId: string) => void,
    scope?: unknown,
  ): Promise<{ iMsg: CImMsg; response: Result<unknown> }> {
    const { nFrom, stMsg, stToken = makeToken() } = o;
    const stTo = String(o.stConJId);
    const response = await this.askSend({ stConJId: stTo, stMsg, stToken, bShowLoadMask: false });
    const { stId, stSent } = response.bOk ? response.value : { stId: makeToken(), stSent: "" };
    const iMsg = new CImMsg(stId, new CConfig());
    iMsg.AssignFrom({ nFrom, stTo, stTime: ReadTime(stSent || null) || GetNowDateTime(), stBody: stMsg });
    Object.assign(iMsg, { stToken, stSent });
    runSafely(() => fnCb?.call(scope as never, iMsg, response.bOk, response.bOk ? "" : response.stErrId));
    return { iMsg, response };
  }

  /** Marks a conversation as read. The server includes new messages that the client hasn't received yet. */
  AckConj: Operation<[{ stConJId: ConversationId }]> = (o, ...rest) => {
    const before = this.findRecent(o.stConJId)?.unreadCount;
    const ask = this.request("PUT Ack", { stConJId: qword("ConJ") }, (response) => {
      const conversation = this.findRecent(o.stConJId);
      if (conversation && before)
        conversation.unreadCount = conversation.unreadCount.applyFetchedMessages(
          before,
          response.ReadQWord("", "Time"),
        );
    });
    return ask({ stConJId: String(o.stConJId), bShowLoadMask: false }, ...rest);
  };
}
