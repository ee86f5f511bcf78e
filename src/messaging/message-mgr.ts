/** Loads and sends messages. Files are sent by `FileUpload`; `GroupRequests` changes groups. */

import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { formatStoredTime, GetNowDateTime } from "../core/date-time.ts";
import { qword, readColumns, text, type ValuesOf } from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { makeSerialQueue } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";
import type { Operation, RequestOptions, Result } from "../model/service.ts";
import { CConJ, CImMsg, type ConversationId } from "./conversation.ts";
import { ConversationRequests } from "./conversation-requests.ts";
import { messageKindOf } from "./message-text.ts";
import { messagePageColumns, requestColumns } from "./records.ts";
import type { UnreadCount } from "./unread.ts";

type MessagePageResponse = ValuesOf<typeof messagePageColumns>;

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
 * Returns true if a failed text is among the newly received messages, so it did arrive: one has the same text and is later
 * than all messages known at the failure. Removes it from `receivedMessages`, because it can match only one failed text.
 */
function removeMatchingMessage({ stKnown, nFrom, stBody }: CImMsg, receivedMessages: CImMsg[]): boolean {
  const isSameMessageSentLater = (one: CImMsg) =>
    one.nFrom === nFrom && one.stBody === stBody && BigInt(one.stSent) > BigInt(stKnown);
  const matchingMessageIndex = stKnown === "" ? -1 : receivedMessages.findIndex(isSameMessageSentLater);
  return matchingMessageIndex >= 0 && receivedMessages.splice(matchingMessageIndex, 1).length > 0;
}

export class CInstantMessageMgr extends ConversationRequests {
  /** Runs requests one after the other, because each depends on the state that the previous one leaves. */
  readonly enqueueRequest = makeSerialQueue();
  /** The last loaded history page of each conversation, by its id. `historyPagesOfAuditedUsers` has those of audited users. */
  private readonly historyPages = new Map<string, readonly CImMsg[]>();
  private readonly historyPagesOfAuditedUsers = new Map<string, readonly CImMsg[]>();
  private latestLoadedHistoryPage: readonly CImMsg[] = [];

  // ---- messages ----

  /** Loads the latest messages. Keeps messages that arrived while the request was in flight, and failed ones. */
  RetriveMsgs: Operation<[RequestOptions & { stConJId: ConversationId }]> = (options, ...rest) => {
    const conversationId = String(options.stConJId);
    const messagesBeforeRequest = new Set(this.GetConJMsgs(conversationId));
    const { unreadCount } = this.findRecentConversation(conversationId) ?? new CConJ(conversationId);
    const requestMessages = this.defineRequest("POST GetMsgs", requestColumns.messages, (response) => {
      const conversation = this.findRecentConversation(conversationId);
      if (!conversation) return;
      const messagePage = readColumns(messagePageColumns, response);
      this.replaceMessages(conversation, messagePage, messagesBeforeRequest);
      this.updateUnreadCounts(conversation, messagePage, unreadCount);
    });
    return requestMessages({ ...options, stConJId: conversationId, nLimit: this.maxMessageCount }, ...rest);
  };

  /** Updates the counts after a fetch. The server marks fetched messages as read, but the user may not have seen them. */
  private updateUnreadCounts(
    conversation: CConJ,
    { messages, nDstUnread }: MessagePageResponse,
    countAtRequest: UnreadCount,
  ): void {
    const lastMessageTime = messages.at(-1)?.stSent ?? "0";
    const userId = models().getLoggedInUserMgr().GetLoginUserId();
    const sentTimesOfOthers = messages.filter(({ nFrom }) => nFrom !== userId).map(({ stSent }) => stSent);
    conversation.unreadCount = conversation.unreadCount.withFetchedMessages(
      countAtRequest,
      lastMessageTime,
      sentTimesOfOthers,
    );
    conversation.unreadByOthers = conversation.unreadByOthers.withServerCount(nDstUnread, lastMessageTime);
  }

  private replaceMessages(
    conversation: CConJ,
    page: MessagePageResponse,
    messagesBeforeRequest: ReadonlySet<CImMsg>,
  ): void {
    const fetchedMessages = page.messages.map((row) => this.mergeMessage(CImMsg.fromRecord(row)));
    const newMessages = fetchedMessages.filter((one) => !messagesBeforeRequest.has(one));
    const isFetched = (message: CImMsg) =>
      fetchedMessages.some(
        (one) => one === message || (one.attachmentId !== "" && one.attachmentId === message.attachmentId),
      ) || removeMatchingMessage(message, newMessages);
    const keptMessages = conversation.giMsgs.filter(
      (message) => !isFetched(message) && (message.bSendFailure || !messagesBeforeRequest.has(message)),
    );
    const messagesSinceRequest = keptMessages.filter(({ bSendFailure }) => !bSendFailure);
    conversation.giMsgs = [...fetchedMessages, ...keptMessages];
    conversation.bNeedRetrive = false;
    conversation.bNeedSendAck = messagesSinceRequest.some(
      ({ nFrom }) => nFrom !== models().getLoggedInUserMgr().GetLoginUserId(),
    );
  }

  private readonly requestHistoryPage = this.defineRequest(
    "POST GetHistoryMsgs",
    requestColumns.history,
    (response, { stConJId, nAsUID }) => {
      const messages = readColumns(messagePageColumns, response).messages.map((row) =>
        this.mergeMessage(CImMsg.fromRecord(row)),
      );
      // an empty page means that the end is reached, so the previous page stays on the screen
      if (messages.length > 0) this.latestLoadedHistoryPage = messages;
      (nAsUID === undefined ? this.historyPages : this.historyPagesOfAuditedUsers).set(stConJId, messages);
      return messages;
    },
  );
  RetriveHistoryMsgs: Operation<[HistoryPageRequest], CImMsg[]> = (options, ...rest) =>
    this.requestHistoryPage({ ...options, stConJId: String(options.stConJId) }, ...rest);
  RetriveAuditUserMsgs = this.RetriveHistoryMsgs;

  GetHistoryConJMsgs = (id: ConversationId): readonly CImMsg[] => this.historyPages.get(String(id)) ?? [];
  GetAuditUserConJMsgs = (id: ConversationId): readonly CImMsg[] =>
    this.historyPagesOfAuditedUsers.get(String(id)) ?? [];

  /** Returns the pictures of a conversation or history page for the picture viewer, and the index of the tapped one. */
  GetConJMsgPicsAndActivePicIndex(options: {
    bIsFromHistory?: boolean;
    stActiveAttId: string;
    stConJId: ConversationId;
  }) {
    const messages = options.bIsFromHistory ? this.latestLoadedHistoryPage : this.GetConJMsgs(options.stConJId);
    const pictureAttachmentIds = messages
      .filter((one) => messageKindOf(one) === "picture")
      .map(({ attachmentId }) => attachmentId);
    const pictures = pictureAttachmentIds.map((id) => ({ src: attachmentUrl(id) }));
    return { giPics: pictures, nActiveIndex: Math.max(0, pictureAttachmentIds.indexOf(options.stActiveAttId)) };
  }

  private readonly postTextMessage = this.defineRequest("POST SendTxt", requestColumns.text, {
    stId: text("ID"),
    stSent: qword("Time"),
  });

  /** Returns a message even if sending fails. To retry, pass the same token: the server then creates no second message. */
  async SendTxt(
    options: { nFrom: number; stConJId: ConversationId; stMsg: string; stToken?: string },
    fnCb?: (message: CImMsg, bOk: boolean, stErrId: string) => void,
    scope?: unknown,
  ): Promise<{ iMsg: CImMsg; response: Result<unknown> }> {
    const { nFrom, stMsg, stToken = makeToken() } = options;
    const conversationId = String(options.stConJId);
    const response = await this.postTextMessage({ stConJId: conversationId, stMsg, stToken, bShowLoadMask: false });
    const { stId, stSent } = response.bOk ? response.value : { stId: makeToken(), stSent: "" };
    const newMessage = new CImMsg(stId, new CConfig());
    newMessage.AssignFrom({
      nFrom,
      stTo: conversationId,
      stTime: formatStoredTime(stSent || null) || GetNowDateTime(),
      stBody: stMsg,
    });
    Object.assign(newMessage, { stToken, stSent });
    runSafely(() => fnCb?.call(scope, newMessage, response.bOk, response.bOk ? "" : response.stErrId));
    return { iMsg: newMessage, response };
  }

  markConversationAsRead: Operation<[{ stConJId: ConversationId }]> = (options, ...rest) => {
    // the server also marks new messages that the client hasn't received yet
    const unreadCountAtRequest = this.findRecentConversation(options.stConJId)?.unreadCount;
    const sendAcknowledgement = this.defineRequest("PUT Ack", { stConJId: qword("ConJ") }, (response) => {
      const conversation = this.findRecentConversation(options.stConJId);
      if (conversation && unreadCountAtRequest)
        conversation.unreadCount = conversation.unreadCount.withFetchedMessages(
          unreadCountAtRequest,
          response.ReadQWord("", "Time"),
        );
    });
    return sendAcknowledgement({ stConJId: String(options.stConJId), bShowLoadMask: false }, ...rest);
  };
}

addAliases(CInstantMessageMgr, {
  AckConj: "markConversationAsRead",
});
