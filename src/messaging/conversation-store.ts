/** Stores the loaded conversations and messages, and counts unread messages. Sends no requests. */
import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { GetNowDateTime, ReadTime } from "../core/date-time.ts";
import { FormatBigId } from "../core/numbers.ts";
import { Service } from "../model/service.ts";
import { userNameOf, userNamesOf } from "../model/user-names.ts";
import { CConJ, CImMsg, ConJIDIsGrpID, type ConversationId } from "./conversation.ts";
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
interface ReadMessages {
  stConJId: ConversationId;
  stUpTo?: string;
}

export interface NewConversation {
  stConJId: ConversationId;
  nLeader?: number;
  stMembers?: string;
  stTime?: string;
}

type NameParts = Pick<CConJ, "stId" | "stName" | "gnMembers">;
export interface NameOptions {
  bIsUseAsyn?: boolean;
  /** Called with the name, possibly after loading it. */
  fnGetConJNameCb?(name: string): void;
}

export abstract class ConversationStore extends Service {
  path = "/KVB/GEN/IM";
  /** Lists of conversations in display order: recent ones, those with a history, and those of an audited user. */
  readonly tables = shallowReactive({
    recent: [] as readonly CConJ[],
    history: [] as readonly CConJ[],
    audit: [] as readonly CConJ[],
  });
  /** The open conversation, which is never removed from the list. */
  stOpenConJId = "";
  /** Returns true if the user has typed text in a conversation, which then stays in the list. Set by `ActiveConversation`. */
  hasUnsavedInput: (id: string) => boolean = () => false;
  protected nMaxMsgs = 20;
  /** Number of changes to groups so far. Tells whether a response is older than a change. */
  protected groupChanges = 0;
  /** `groupChanges` when a conversation was removed, by id: older responses must not bring it back. */
  protected readonly removedAt = new Map<string, number>();
  private readonly messages = new Map<string, CImMsg>();

  ConJIDIsGrpID = ConJIDIsGrpID;

  // ---- conversations ----

  protected recent(id: ConversationId): CConJ | undefined {
    return this.tables.recent.find((conversation) => conversation.stId === String(id));
  }

  IsConJModelExist = (id: ConversationId): boolean => this.recent(id) !== undefined;

  GetConJById(id: ConversationId): CConJ | undefined {
    const { history, audit } = this.tables;
    return this.recent(id) ?? [...history, ...audit].find((conversation) => conversation.stId === String(id));
  }

  AddConJ(given: NewConversation): CConJ {
    const conversation = new CConJ(given.stConJId);
    conversation.setMembers(parseIds(given.stMembers ?? ""), given.nLeader);
    conversation.stTime = given.stTime ?? "";
    conversation.lastChange = this.removedAt.get(conversation.stId) ?? 0;
    this.tables.recent = [conversation, ...this.tables.recent.filter(({ stId }) => stId !== conversation.stId)];
    return conversation;
  }

  ToTop(id: ConversationId): void {
    const conversation = this.recent(id);
    if (conversation) this.tables.recent = [conversation, ...this.tables.recent.filter((one) => one !== conversation)];
  }

  RemoveTblConJById(id: ConversationId): void {
    this.tables.recent = this.tables.recent.filter(({ stId }) => stId !== String(id));
    this.groupChanges += 1;
    this.removedAt.set(String(id), this.groupChanges);
  }

  IsConJOverFlow = (): boolean => this.tables.recent.length > maxConversations;

  /** Returns the least recently used conversation. New ones without a message are skipped. */
  GetFarContactConJ(): string {
    const old = this.tables.recent.filter(
      (conversation) => conversation.stTime !== "" && !this.isProtected(conversation),
    );
    // compare times instead of positions, because opening a conversation from the search also moves it to the top
    return (
      old.reduce((far, conversation) => (far && far.stTime < conversation.stTime ? far : conversation), old[0])?.stId ??
      ""
    );
  }

  /**
   * Moves a conversation to the top after a message.
   * @param stSent the server's time of the message, because the phone's clock may be wrong
   */
  Contacted(id: ConversationId, stSent = ""): void {
    this.change(id, () => ({ stTime: ReadTime(stSent) || GetNowDateTime() }));
    this.ToTop(id);
  }

  protected isProtected(conversation: CConJ): boolean {
    return conversation.stId === this.stOpenConJId || conversation.hasUnsent || this.hasUnsavedInput(conversation.stId);
  }

  UpdateConJInfo(o: GroupUpdate & { stConJId: ConversationId }): void {
    const conversation = this.GetConJById(o.stConJId);
    if (!conversation) return;
    const members = o.stMembers === undefined ? conversation.gnMembers : parseIds(o.stMembers);
    const removed = parseIds(o.stRemoveMembers ?? "");
    const left = [...members, ...parseIds(o.stAddMembers ?? "")].filter((id) => !removed.includes(id));
    const leader = o.nLeader ?? conversation.nGrpLeader;
    // while the members aren't loaded, added ones would look like the only members
    if (members.length > 0) conversation.setMembers(left, removed.includes(leader) ? 0 : leader);
    conversation.stName = o.stGrpName ?? conversation.stName;
    this.groupChanges += 1;
    conversation.lastChange = this.groupChanges;
  }

  /** Updates a conversation from a row of the server, or creates it. */
  protected applyRow(row: ConversationRecord, held?: CConJ, changesThen = this.groupChanges): CConJ {
    const conversation = held ?? new CConJ(row.stConJId);
    // skip name and members if the group has changed since the request was sent
    if (conversation.lastChange <= changesThen) {
      conversation.stName = row.stName;
      conversation.setMembers(parseIds(row.stMembers), row.nLeader);
    }
    conversation.stTime = ReadTime(row.stLast) || conversation.stTime;
    conversation.unread = conversation.unread.applyServerCount(row.nUnread, row.stLast);
    conversation.dstUnread = conversation.dstUnread.applyServerCount(row.nDstUnread, row.stLast);
    // the counted messages may not be loaded yet
    if (conversation.nUnread > 0) Object.assign(conversation, { bNeedSendAck: true, bNeedRetrive: true });
    return conversation;
  }

  // ---- names ----

  /** A group without a name shows its members' names, or its id while they aren't loaded. */
  GetConJName(asked: NameParts & NameOptions): string {
    const name = this.nameOf(asked);
    const { bIsUseAsyn, fnGetConJNameCb, stId } = asked;
    if (bIsUseAsyn && fnGetConJNameCb) {
      const found = name === "" && !ConJIDIsGrpID(stId) ? models().GetUserMgr().fetchName(Number(stId)) : name;
      void Promise.resolve(found).then((known) => fnGetConJNameCb(known));
    }
    return name;
  }

  private nameOf({ stId, stName, gnMembers }: NameParts): string {
    if (!ConJIDIsGrpID(stId)) return userNameOf(Number(stId));
    return stName || userNamesOf(gnMembers) || FormatBigId(stId);
  }

  GetMembersName = (members: string): string => userNamesOf(parseIds(members));

  // ---- messages ----

  SetConJMaxMsgCount(count: number): void {
    this.nMaxMsgs = count;
  }

  IsMsgExist = (id: string): boolean => this.messages.has(String(id));
  GetMsgEntityById = (id: string): CImMsg | undefined => this.messages.get(String(id));

  AddMsgToTbl(message: CImMsg): void {
    // third-party code may pass a plain object, and expects that the store keeps this same object
    if (!(message instanceof CImMsg)) Object.setPrototypeOf(message, CImMsg.prototype);
    this.messages.set(message.stId, message);
  }

  /** Updates the stored message with the same id, or stores the new one. */
  protected mergeMessage(message: CImMsg): CImMsg {
    const held = this.messages.get(message.stId)?.AssignFrom(message) ?? message;
    this.AddMsgToTbl(held);
    return held;
  }

  GetConJMsgs = (id: ConversationId): readonly CImMsg[] => this.recent(id)?.giMsgs ?? [];

  /** Adds a message. Returns true if an old one was removed to make room. Failed messages are never removed. */
  AddConJMsg({ stConJId, iMsg }: { stConJId: ConversationId; iMsg: CImMsg }): boolean {
    this.AddMsgToTbl(iMsg);
    const conversation = this.recent(stConJId);
    if (!conversation) return false;
    const tooMany = Math.max(0, conversation.giMsgs.length + 1 - this.nMaxMsgs);
    const dropped = conversation.giMsgs.filter(({ bSendFailure }) => !bSendFailure).slice(0, tooMany);
    conversation.giMsgs = [...conversation.giMsgs.filter((one) => !dropped.includes(one)), iMsg];
    return dropped.length > 0;
  }

  FindConJMsg = (id: ConversationId, message: string): CImMsg | undefined =>
    this.GetConJMsgs(id).find(({ stId }) => stId === message);

  /** Finds a file by its attachment id, because this client doesn't know the message id of files that it has sent. */
  FindConJAtt(id: ConversationId, attachment: string): CImMsg | undefined {
    if (attachment === "") return undefined;
    return this.GetConJMsgs(id).find((one) => !one.bSendFailure && one.attachment === attachment);
  }

  RemoveConJMsg({ stConJId, iMsg }: { stConJId: ConversationId; iMsg: CImMsg }): void {
    const conversation = this.recent(stConJId);
    if (conversation) conversation.giMsgs = conversation.giMsgs.filter((one) => one !== iMsg);
  }

  // ---- unread messages ----

  private change(id: ConversationId, changed: (conversation: CConJ) => Partial<CConJ>): void {
    const conversation = this.recent(id);
    if (conversation) Object.assign(conversation, changed(conversation));
  }

  /** @param sent the server's time, to find out whether the count already includes the message */
  AddOneConJUnReadCount(id: ConversationId, sent?: string): void {
    this.change(id, ({ unread }) => ({ unread: unread.addMessage(sent) }));
  }
  /** @param isTold true if the server has reported that the messages are read */
  ClearConJUnReadCount({ stConJId, stUpTo, isTold = false }: ReadMessages & { isTold?: boolean }): void {
    this.change(stConJId, ({ unread }) => ({
      unread: isTold ? unread.markReadOnServer(stUpTo) : unread.markSeen(stUpTo),
    }));
  }
  GetConJUnReadCount = (id: ConversationId): number => this.recent(id)?.nUnread ?? 0;
  HasUnreadMsgForView = (): boolean => this.tables.recent.some(({ nUnread }) => nUnread > 0);

  /** Called after each message that the user has sent. Ignores messages to the user's own account. */
  AddOneConJDstUnReadCount({ stConJId, stSent }: { stConJId: ConversationId; stSent?: string }): void {
    if (String(stConJId) === String(models().GetAppMgr().GetLoginUserId())) return;
    this.change(stConJId, ({ dstUnread }) => ({ dstUnread: dstUnread.addMessage(stSent) }));
  }
  ClearConJDstUnReadCount({ stConJId, stUpTo }: ReadMessages): void {
    this.change(stConJId, ({ dstUnread }) => ({ dstUnread: dstUnread.markReadOnServer(stUpTo) }));
  }
  GetConJDstUnReadCount = (id: ConversationId): number => this.recent(id)?.nDstUnread ?? 0;

  MarkNeedSendAck(id: ConversationId, isNeeded: boolean): void {
    this.change(id, () => ({ bNeedSendAck: isNeeded }));
  }
  IsConJNeedSendAck = (id: ConversationId): boolean => this.recent(id)?.bNeedSendAck ?? false;
  IsConJNeedRetrive = (id: ConversationId): boolean => this.recent(id)?.bNeedRetrive ?? false;

  IsShowSafeTip = (id: ConversationId): boolean => !this.recent(id)?.bSafeTipShown;
  SetConJSafeTipShown(id: ConversationId, isShown: boolean): void {
    this.change(id, () => ({ bSafeTipShown: isShown }));
  }
}
