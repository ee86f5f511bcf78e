/** Stores the loaded conversations and messages, and counts unread messages. Sends no requests. */

import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { addAliases } from "../core/aliases.ts";
import { formatStoredTime, GetNowDateTime } from "../core/date-time.ts";
import { FormatBigId } from "../core/numbers.ts";
import { noUserId } from "../model/records/company.ts";
import { Service } from "../model/service.ts";
import { userNameOrIdOf, userNamesOf } from "../model/user-names.ts";
import { CConJ, CImMsg, type ConversationId, isGroupId } from "./conversation.ts";
import { type ConversationRecord, parseIds } from "./records.ts";

/** Limit of the recent conversations. The least recently used one is removed. */
const maxConversations = 200;

/** A change of a group. Ids are joined by commas. */
export interface GroupUpdate {
  nLeader?: number;
  stGrpName?: string;
  stMembers?: ConversationId;
  stAddMembers?: ConversationId;
  stRemoveMembers?: ConversationId;
}

/** Messages of a conversation up to a time. Without `stUpTo` all of them. */
interface ReadPosition {
  stConJId: ConversationId;
  stUpTo?: string; // time of the latest message that has been read
}

export interface NewConversation {
  stConJId: ConversationId;
  nLeader?: number;
  stMembers?: string;
  stTime?: string;
}

type ConversationNameParts = Pick<CConJ, "stId" | "stName" | "gnMembers">;
export interface ConversationNameOptions {
  bIsUseAsyn?: boolean;
  /** Called with the name, possibly after loading it. */
  fnGetConJNameCb?(name: string): void;
}

export abstract class ConversationStore extends Service {
  apiPath = "/KVB/GEN/IM"; // of the requests on the server
  /** Lists of conversations in display order: recent ones, those with a history, and those of an audited user. */
  readonly lists = shallowReactive({
    recent: [] as readonly CConJ[],
    history: [] as readonly CConJ[],
    audit: [] as readonly CConJ[],
  });
  /** The open conversation, which is never removed from the list. */
  openConversationId = "";
  /** Returns true if the user has typed text in a conversation, which then stays in the list. Set by `ActiveConversation`. */
  hasUnsavedInput: (id: string) => boolean = () => false;
  protected maxMessageCount = 20;
  /** Number of changes to groups so far. Tells whether a response is older than a change. */
  protected groupChangeCount = 0;
  /** Responses to requests from before the removal must not bring a conversation back. */
  protected readonly groupChangeCountByRemovedId = new Map<string, number>(); // ids of conversations
  private readonly messagesById = new Map<string, CImMsg>();

  /** Is this the id of a group? For third-party code, `noUserId` also counts as one. */
  ConJIDIsGrpID = (id: ConversationId): boolean => isGroupId(id) || Number(id) === noUserId;

  // ---- conversations ----

  protected findRecentConversation(id: ConversationId): CConJ | undefined {
    return this.lists.recent.find((conversation) => conversation.stId === String(id));
  }

  isRecentConversation = (id: ConversationId): boolean => this.findRecentConversation(id) !== undefined;

  GetConJById(id: ConversationId): CConJ | undefined {
    const { history, audit } = this.lists;
    return (
      this.findRecentConversation(id) ?? [...history, ...audit].find((conversation) => conversation.stId === String(id))
    );
  }

  /** Puts a new conversation at the top of the recent ones. */
  AddConJ(given: NewConversation): CConJ {
    const conversation = new CConJ(given.stConJId);
    conversation.setMembers(parseIds(given.stMembers ?? ""), given.nLeader);
    conversation.stTime = given.stTime ?? "";
    conversation.lastGroupChangeNumber = this.groupChangeCountByRemovedId.get(conversation.stId) ?? 0;
    this.lists.recent = [conversation, ...this.lists.recent.filter(({ stId }) => stId !== conversation.stId)];
    return conversation;
  }

  /** Moves a conversation to the top of the recent ones. */
  ToTop(id: ConversationId): void {
    const conversation = this.findRecentConversation(id);
    if (conversation) this.lists.recent = [conversation, ...this.lists.recent.filter((one) => one !== conversation)];
  }

  removeRecentConversation(id: ConversationId): void {
    this.lists.recent = this.lists.recent.filter(({ stId }) => stId !== String(id));
    this.groupChangeCount += 1;
    this.groupChangeCountByRemovedId.set(String(id), this.groupChangeCount);
  }

  hasTooManyConversations = (): boolean => this.lists.recent.length > maxConversations;

  /** Returns the id of the least recently used conversation. Skips new ones without a message. */
  findLeastRecentConversationId(): string {
    const removableConversations = this.lists.recent.filter(
      (conversation) => conversation.stTime !== "" && !this.mustStayListed(conversation),
    );
    // compare times instead of positions, because opening a conversation from the search also moves it to the top
    return (
      removableConversations.reduce(
        (farthest, conversation) => (farthest && farthest.stTime < conversation.stTime ? farthest : conversation),
        removableConversations[0],
      )?.stId ?? ""
    );
  }

  /**
   * Moves a conversation to the top after a message.
   * @param stSent the server's time of the message, because the phone's clock may be wrong
   */
  updateLastContact(id: ConversationId, stSent = ""): void {
    this.updateConversation(id, () => ({ stTime: formatStoredTime(stSent) || GetNowDateTime() }));
    this.ToTop(id);
  }

  protected mustStayListed(conversation: CConJ): boolean {
    return (
      conversation.stId === this.openConversationId || conversation.hasUnsent || this.hasUnsavedInput(conversation.stId)
    );
  }

  UpdateConJInfo(options: GroupUpdate & { stConJId: ConversationId }): void {
    const conversation = this.GetConJById(options.stConJId);
    if (!conversation) return;
    const currentMemberIds = options.stMembers === undefined ? conversation.gnMembers : parseIds(options.stMembers);
    const removedMemberIds = parseIds(options.stRemoveMembers ?? "");
    const memberIdsAfterUpdate = [...currentMemberIds, ...parseIds(options.stAddMembers ?? "")].filter(
      (id) => !removedMemberIds.includes(id),
    );
    const leaderId = options.nLeader ?? conversation.nGrpLeader;
    // while the members aren't loaded, added ones would look like the only members
    if (currentMemberIds.length > 0)
      conversation.setMembers(memberIdsAfterUpdate, removedMemberIds.includes(leaderId) ? 0 : leaderId);
    conversation.stName = options.stGrpName ?? conversation.stName;
    this.groupChangeCount += 1;
    conversation.lastGroupChangeNumber = this.groupChangeCount;
  }

  /** Updates a conversation from a row of the server, or creates it. */
  protected applyServerRow(
    row: ConversationRecord,
    existingConversation?: CConJ,
    changeCountAtRequest = this.groupChangeCount,
  ): CConJ {
    const conversation = existingConversation ?? new CConJ(row.stConJId);
    // skip name and members if the group has changed since the request was sent
    if (conversation.lastGroupChangeNumber <= changeCountAtRequest) {
      conversation.stName = row.stName;
      conversation.setMembers(parseIds(row.stMembers), row.nLeader);
    }
    conversation.stTime = formatStoredTime(row.stLast) || conversation.stTime;
    conversation.unreadCount = conversation.unreadCount.withServerCount(row.nUnread, row.stLast);
    conversation.unreadByOthers = conversation.unreadByOthers.withServerCount(row.nDstUnread, row.stLast);
    if (conversation.nUnread > 0) {
      conversation.bNeedSendAck = true;
      conversation.bNeedRetrive = true; // the counted messages may not be loaded yet
    }
    return conversation;
  }

  // ---- names ----

  /** A group without a name shows its members' names, or its id while they aren't loaded. */
  GetConJName(conversation: ConversationNameParts & ConversationNameOptions): string {
    const { bIsUseAsyn, fnGetConJNameCb, stId } = conversation;
    if (bIsUseAsyn && fnGetConJNameCb) {
      const nameLoad = isGroupId(stId) ? Promise.resolve() : models().GetUserMgr().fetchName(Number(stId));
      void nameLoad.then(() => fnGetConJNameCb(this.conversationNameOf(conversation)));
    }
    return this.conversationNameOf(conversation);
  }

  private conversationNameOf({ stId, stName, gnMembers }: ConversationNameParts): string {
    if (!isGroupId(stId)) return userNameOrIdOf(Number(stId));
    return stName || userNamesOf(gnMembers) || FormatBigId(stId);
  }

  GetMembersName = (memberIds: string): string => userNamesOf(parseIds(memberIds));

  // ---- messages ----

  SetConJMaxMsgCount(count: number): void {
    this.maxMessageCount = count;
  }

  IsMsgExist = (id: string): boolean => this.messagesById.has(String(id));
  GetMsgEntityById = (id: string): CImMsg | undefined => this.messagesById.get(String(id));

  AddMsgToTbl(message: CImMsg): void {
    // third-party code may pass a plain object, and expects that the store keeps this same object
    if (!(message instanceof CImMsg)) Object.setPrototypeOf(message, CImMsg.prototype);
    this.messagesById.set(message.stId, message);
  }

  /** Updates the stored message with the same id, or stores the new one. */
  protected mergeMessage(message: CImMsg): CImMsg {
    const storedMessage = this.messagesById.get(message.stId)?.AssignFrom(message) ?? message;
    this.AddMsgToTbl(storedMessage);
    return storedMessage;
  }

  GetConJMsgs = (id: ConversationId): readonly CImMsg[] => this.findRecentConversation(id)?.giMsgs ?? [];

  /** Adds a message. Returns true if an old one was removed to make room. Failed messages are never removed. */
  AddConJMsg({ stConJId, iMsg }: { stConJId: ConversationId; iMsg: CImMsg }): boolean {
    this.AddMsgToTbl(iMsg);
    const conversation = this.findRecentConversation(stConJId);
    if (!conversation) return false;
    const excessMessageCount = Math.max(0, conversation.giMsgs.length + 1 - this.maxMessageCount);
    const droppedMessages = conversation.giMsgs
      .filter(({ bSendFailure }) => !bSendFailure)
      .slice(0, excessMessageCount);
    conversation.giMsgs = [...conversation.giMsgs.filter((one) => !droppedMessages.includes(one)), iMsg];
    return droppedMessages.length > 0;
  }

  findMessage = (id: ConversationId, messageId: string): CImMsg | undefined =>
    this.GetConJMsgs(id).find(({ stId }) => stId === messageId);

  /** Finds a file by its attachment id, because this client doesn't know the message id of files that it has sent. */
  findFileMessage(id: ConversationId, attachmentId: string): CImMsg | undefined {
    if (attachmentId === "") return undefined;
    return this.GetConJMsgs(id).find((one) => !one.bSendFailure && one.attachmentId === attachmentId);
  }

  removeMessage({ stConJId, iMsg }: { stConJId: ConversationId; iMsg: CImMsg }): void {
    const conversation = this.findRecentConversation(stConJId);
    if (conversation) conversation.giMsgs = conversation.giMsgs.filter((one) => one !== iMsg);
  }

  // ---- unread messages ----

  private updateConversation(id: ConversationId, makeChanges: (conversation: CConJ) => Partial<CConJ>): void {
    const conversation = this.findRecentConversation(id);
    if (conversation) Object.assign(conversation, makeChanges(conversation));
  }

  /** @param sentTime the server's time, to find out whether the count already includes the message */
  addToUnreadCount(id: ConversationId, sentTime?: string): void {
    this.updateConversation(id, ({ unreadCount }) => ({ unreadCount: unreadCount.withNewMessage(sentTime) }));
  }
  /** @param isTold true if the server has reported that the messages are read */
  markAsRead({ stConJId, stUpTo, isTold = false }: ReadPosition & { isTold?: boolean }): void {
    this.updateConversation(stConJId, ({ unreadCount }) => ({
      unreadCount: isTold ? unreadCount.withoutMessagesReadOnServer(stUpTo) : unreadCount.withoutSeenMessages(stUpTo),
    }));
  }
  getUnreadCount = (id: ConversationId): number => this.findRecentConversation(id)?.nUnread ?? 0;
  hasUnreadMessages = (): boolean => this.lists.recent.some(({ nUnread }) => nUnread > 0);

  addToCountUnreadByOthers({ stConJId, stSent }: { stConJId: ConversationId; stSent?: string }): void {
    // messages to the user's own account don't count
    if (String(stConJId) === String(models().getLoggedInUserMgr().GetLoginUserId())) return;
    this.updateConversation(stConJId, ({ unreadByOthers }) => ({
      unreadByOthers: unreadByOthers.withNewMessage(stSent),
    }));
  }
  markAsReadByOthers({ stConJId, stUpTo }: ReadPosition): void {
    this.updateConversation(stConJId, ({ unreadByOthers }) => ({
      unreadByOthers: unreadByOthers.withoutMessagesReadOnServer(stUpTo),
    }));
  }
  /** Returns how many of the user's messages the others haven't read. */
  GetConJDstUnReadCount = (id: ConversationId): number => this.findRecentConversation(id)?.nDstUnread ?? 0;

  setMustReportAsRead(id: ConversationId, isNeeded: boolean): void {
    this.updateConversation(id, () => ({ bNeedSendAck: isNeeded }));
  }
  mustReportAsRead = (id: ConversationId): boolean => this.findRecentConversation(id)?.bNeedSendAck ?? false;
  mustLoadMessages = (id: ConversationId): boolean => this.findRecentConversation(id)?.bNeedRetrive ?? false;

  shouldShowEncryptionTip = (id: ConversationId): boolean => !this.findRecentConversation(id)?.bSafeTipShown;
  setEncryptionTipShown(id: ConversationId, isShown: boolean): void {
    this.updateConversation(id, () => ({ bSafeTipShown: isShown }));
  }
}

addAliases(ConversationStore, {
  IsConJModelExist: "isRecentConversation",
  RemoveTblConJById: "removeRecentConversation",
  IsConJOverFlow: "hasTooManyConversations",
  GetFarContactConJ: "findLeastRecentConversationId",
  AddOneConJUnReadCount: "addToUnreadCount",
  ClearConJUnReadCount: "markAsRead",
  GetConJUnReadCount: "getUnreadCount",
  HasUnreadMsgForView: "hasUnreadMessages",
  AddOneConJDstUnReadCount: "addToCountUnreadByOthers",
  ClearConJDstUnReadCount: "markAsReadByOthers",
  MarkNeedSendAck: "setMustReportAsRead",
  IsConJNeedSendAck: "mustReportAsRead",
  IsShowSafeTip: "shouldShowEncryptionTip",
  SetConJSafeTipShown: "setEncryptionTipShown",
  IsConJNeedRetrive: "mustLoadMessages",
});
