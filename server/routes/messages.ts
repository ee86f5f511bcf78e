/** Stores conversations: their members, messages, and how far each member has read. */
import { CConfig } from "../../src/core/config.ts";
import { writeColumns } from "../../src/core/record.ts";
import {
  type ConversationRecord,
  firstGroupId,
  GroupAction,
  type MessageRecord,
  messageColumns,
  messageTypes,
} from "../../src/messaging/records.ts";
import { noUserId } from "../../src/model/records/company.ts";
import type { Company, Person } from "../company.ts";
import { memoizeByOwner } from "../memoize-by-owner.ts";
import { type ApiCall, Refusal } from "../routes.ts";
import { makeTree, type ValueTree } from "../trees.ts";

/**
 * The store changes these objects in place. The leader is always a member: createGroup puts the
 * leader in, changeLeader accepts members only, and removeMembers refuses to take the leader out.
 */
export interface ChatGroup {
  id: string;
  name: string;
  leaderId: number;
  memberIds: number[];
}

/**
 * The methods that write take just this part of a call, so code without a request, such as the
 * sample messages, can build one itself.
 */
type SessionContext = Pick<ApiCall, "user" | "push" | "session">;
/**
 * `minutesAgo` backdates a message, but not to before the last one sent; see `lastMessageMicros`.
 */
type MessageContent = Partial<Pick<MessageRecord, "stType" | "stBody">> & { args?: ValueTree; minutesAgo?: number };

/**
 * `BigInt` throws on text that isn't a number, so callers have to check the format first.
 */
const isGroupId = (id: string): boolean => BigInt(id) >= firstGroupId;

/**
 * Keeps everything in memory. Callers name a conversation by an id as seen by one user, and
 * conversationKeyOf turns it into the key shared by all members while checking access. Read state
 * is a count of messages from the start of the list, so messages may only be appended: removing or
 * reordering them would shift what counts as read.
 */
export class MessageStore {
  readonly groups = new Map<string, ChatGroup>();
  /** Messages by the conversation's key: a group's id, or the ids of two people, "1-2". */
  private readonly messagesByConversation = new Map<string, MessageRecord[]>();
  /** Number of messages that a user has read, by the user's id and the conversation's key: "1 1-2". */
  private readonly readCountByUserAndConversation = new Map<string, number>();
  private readonly company: Company;
  /**
   * Time of the latest message in any conversation, in microseconds. The next message gets the
   * larger of this plus 1 and its own time, so two messages within one millisecond differ by 1,
   * and times rise in the order of sending even if the clock goes back.
   */
  private lastMessageMicros = 0;

  constructor(company: Company) {
    this.company = company;
  }

  /** Returns the key of a conversation. `id` is a group, or the other person. Throws if the user isn't in the group. */
  conversationKeyOf(userId: number, groupOrPersonId: string): string {
    if (/^\d+$/.test(groupOrPersonId) && isGroupId(groupOrPersonId)) {
      // An unknown group and a group without this user give the same refusal.
      if (!this.groups.get(groupOrPersonId)?.memberIds.includes(userId))
        throw new Refusal("err.websvo.no_right", "", 403);
      return groupOrPersonId;
    }
    const otherId = Number(groupOrPersonId);
    if (otherId !== noUserId) this.company.findPerson(otherId); // throws if there is no such person
    // Sorting makes both sides arrive at one key: user 10 writing to 2 and user 2 writing to 10
    // both get "2-10". A conversation with oneself gets a key like "1-1".
    return [userId, otherId].sort((a, b) => a - b).join("-");
  }

  private memberIdsOf(key: string): number[] {
    // The set reduces "1-1" to one member, so a message to oneself is pushed once.
    return this.groups.get(key)?.memberIds ?? [...new Set(key.split("-").map(Number))];
  }

  /** Returns the id of a conversation for one of its members: the group, or the other person. */
  private conversationIdFor(userId: number, conversationKey: string): string {
    if (this.groups.has(conversationKey)) return conversationKey;
    // For the key "1-2", user 1 gets "2" and user 2 gets "1". With "1-1" there is no other member,
    // so the user's own id is used.
    return String(this.memberIdsOf(conversationKey).find((id) => id !== userId) ?? userId);
  }

  /**
   * Takes a conversation's key, not the id that the other methods accept. Auditors may read
   * conversations they don't belong to.
   */
  mayRead(user: Person, key: string): boolean {
    return this.memberIdsOf(key).includes(user.id) || this.mayAudit(user);
  }

  mayAudit({ account }: Person): boolean {
    return account !== undefined && (account.isSuperUser || account.readRights.includes("#instmsg.audit."));
  }

  // ---- reading ----

  private countUnread(userId: number, key: string): number {
    // Skips the messages already read, then leaves out the user's own. With 5 messages, 3 of them
    // read and one of the last two by the user, the result is 1.
    const messages = this.messagesByConversation.get(key) ?? [];
    return messages
      .slice(this.readCountByUserAndConversation.get(`${userId} ${key}`) ?? 0)
      .filter(({ nFrom }) => nFrom !== userId).length;
  }

  /** Returns how many of the user's messages the other person hasn't read; 0 for groups. */
  countUnreadByOther(userId: number, id: string): number {
    const key = this.conversationKeyOf(userId, id);
    // Undefined in a conversation with oneself, which then counts as 0.
    const otherMemberId = this.memberIdsOf(key).find((one) => one !== userId);
    return this.groups.has(key) || otherMemberId === undefined ? 0 : this.countUnread(otherMemberId, key);
  }

  /**
   * Also works before the first message: the counts are 0 and the time is "0". The group fields
   * stay empty for a conversation of two people.
   */
  makeConversationRow(userId: number, id: string): ConversationRecord {
    const key = this.conversationKeyOf(userId, id);
    const group = this.groups.get(key);
    return {
      stConJId: id,
      nUnread: this.countUnread(userId, key),
      nDstUnread: this.countUnreadByOther(userId, id),
      stLast: this.messagesByConversation.get(key)?.at(-1)?.stSent ?? "0",
      stName: group?.name ?? "",
      nLeader: group?.leaderId ?? 0,
      stMembers: group?.memberIds.join(",") ?? "",
    };
  }

  /** Returns a user's conversations, the latest one first. */
  listConversations(userId: number): ConversationRecord[] {
    // A conversation appears once it has a message. New groups qualify at once through their
    // creation notice, and a removed member no longer sees the group.
    const ownConversationKeys = [...this.messagesByConversation.keys()].filter((key) =>
      this.memberIdsOf(key).includes(userId),
    );
    const rows = ownConversationKeys.map((key) =>
      this.makeConversationRow(userId, this.conversationIdFor(userId, key)),
    );
    // Times are texts of digits. As microseconds they have 16 digits and stay below 2^53, so
    // converting them to numbers loses nothing.
    return rows.sort((a, b) => Number(b.stLast) - Number(a.stLast));
  }

  /**
   * Returns the stored list itself. It doesn't grow afterwards, because sendMessage replaces the
   * list instead of adding to it.
   */
  listMessages(userId: number, id: string): readonly MessageRecord[] {
    return this.messagesByConversation.get(this.conversationKeyOf(userId, id)) ?? [];
  }

  /** Marks a conversation as read. Tells the user's other devices and the other person. */
  markAsRead({ user, push, session }: SessionContext, id: string): void {
    const key = this.conversationKeyOf(user.id, id);
    // Has to be computed before the next line moves the read count to the end, after which nothing
    // would be unread.
    const hasUnread = this.countUnread(user.id, key) > 0;
    this.readCountByUserAndConversation.set(`${user.id} ${key}`, this.messagesByConversation.get(key)?.length ?? 0);
    // The count is still updated above, but nobody is told if there was nothing new from others,
    // for instance on a repeated call.
    if (!hasUnread) return;
    const lastMessageTime = this.messagesByConversation.get(key)?.at(-1)?.stSent;
    push(user.id, "IM.Read", id, session, lastMessageTime);
    if (this.groups.has(key)) return;
    // The id pushed is the reader's, because that is how the other side names this conversation:
    // when 1 reads "1-2", person 2 is told about "1".
    for (const memberId of this.memberIdsOf(key)) {
      if (memberId !== user.id) push(memberId, "IM.DstRead", String(user.id), undefined, lastMessageTime);
    }
  }

  // ---- writing ----

  /** Adds a message, and sends it to all members except those in `exceptIds`, and to the author's other devices. */
  sendMessage(
    { user, push, session }: SessionContext,
    id: string,
    content: MessageContent,
    exceptIds: readonly number[] = [],
  ): MessageRecord {
    // Refuses users outside the group before anything is stored or pushed.
    const key = this.conversationKeyOf(user.id, id);
    const { stType = messageTypes.TXT, stBody = "", args = {}, minutesAgo = 0 } = content;
    // times must be unique, because clients compare them to find out which messages have been read
    this.lastMessageMicros = Math.max(this.lastMessageMicros + 1, (Date.now() - minutesAgo * 60_000) * 1000);
    const message: MessageRecord = {
      stId: this.company.createId(),
      nFrom: user.id,
      stTo: id,
      stSent: String(this.lastMessageMicros),
      stType,
      stBody,
      cfgArgs: makeTree(args),
    };
    // Builds a new list so that lists handed out by listMessages stay as they were.
    this.messagesByConversation.set(key, [...(this.messagesByConversation.get(key) ?? []), message]);
    // Includes the author, whose other devices need the message too. `session` goes along with
    // each push.
    const readerIds = this.memberIdsOf(key).filter((one) => !exceptIds.includes(one));
    for (const readerId of readerIds) push(readerId, "IM.Msg", toMessageTree(message), session);
    return message;
  }

  // ---- groups ----

  private requireLeader({ id, account }: Person, group: ChatGroup): void {
    if (group.leaderId !== id && !account?.isSuperUser) throw new Refusal("err.websvo.no_right", "", 403);
  }

  /**
   * Superusers must be members as well. The exception in requireLeader therefore helps them only
   * in groups they belong to.
   */
  private findGroupFor(user: Person, id: string): ChatGroup {
    const group = this.groups.get(id);
    if (!group?.memberIds.includes(user.id)) throw new Refusal("err.websvo.no_right", "", 403);
    return group;
  }

  createGroup(context: SessionContext, otherIds: readonly number[], minutesAgo?: number): ChatGroup {
    const { id: leaderId } = context.user;
    // The leader comes first, and the set drops repeated ids, including the leader's own among
    // `otherIds`.
    const memberIds = [...new Set([leaderId, ...otherIds])];
    // The leader counts towards the minimum: leader 2 with [2, 3] makes two members and is
    // refused. One unknown person refuses the whole group.
    if (memberIds.length < 3 || memberIds.some((id) => !this.company.people.has(id)))
      throw new Refusal("err.im.members", "", 400);
    const group = { id: this.company.createId(), name: "", leaderId, memberIds };
    // Must precede the notice, since sendMessage looks up the group to check membership and find
    // the readers.
    this.groups.set(group.id, group);
    this.sendGroupNotice(
      context,
      group,
      { Action: GroupAction.created, Leader: leaderId, Name: "", Members: memberIds.join(",") },
      minutesAgo,
    );
    return group;
  }

  /**
   * A notice is stored like any message, so it counts as unread for the other members and moves
   * the group up in their lists.
   */
  private sendGroupNotice(context: SessionContext, group: ChatGroup, args: ValueTree, minutesAgo?: number): void {
    this.sendMessage(context, group.id, { stType: messageTypes.GRP, args, minutesAgo });
  }

  // All following changes to groups are idempotent, because clients repeat a call if the response got lost.

  addMembers(context: SessionContext, id: string, userIds: readonly number[]): void {
    const group = this.findGroupFor(context.user, id);
    // Existing members and unknown people are dropped without an error. A repeated call finds
    // nobody left to add and sends no second notice.
    const newMemberIds = userIds.filter((one) => !group.memberIds.includes(one) && this.company.people.has(one));
    if (newMemberIds.length === 0) return;
    // Done before the notice so that the new members receive it too.
    group.memberIds = [...group.memberIds, ...newMemberIds];
    this.sendGroupNotice(context, group, { Action: GroupAction.added, Members: newMemberIds.join(",") });
  }

  removeMembers(context: SessionContext, id: string, userIds: readonly number[]): void {
    const { user, push, session } = context;
    const isLeaving = userIds.length === 1 && userIds[0] === user.id;
    // A repeated request to leave ends quietly here; findGroupFor would refuse it because the user
    // is no longer a member. An unknown group still goes on to that refusal.
    if (isLeaving && this.groups.get(id)?.memberIds.includes(user.id) === false) return;
    const group = this.findGroupFor(user, id);
    if (!isLeaving) this.requireLeader(user, group);
    // Applies to leaving as well: a leader has to hand over the group with changeLeader first.
    if (userIds.includes(group.leaderId)) throw new Refusal("err.im.leader_stays", "", 403);
    const groupAction = isLeaving ? GroupAction.left : GroupAction.removed;
    const removedMemberIds = userIds.filter((one) => group.memberIds.includes(one));
    if (removedMemberIds.length === 0) return;
    // Sent while the members are still in the group, because someone who leaves is the author and
    // sendMessage accepts members only. Those who go are excepted, as they get their own notice
    // below.
    const message = this.sendMessage(
      context,
      id,
      { stType: messageTypes.GRP, args: { Action: groupAction, Members: removedMemberIds.join(",") } },
      removedMemberIds,
    );
    group.memberIds = group.memberIds.filter((one) => !removedMemberIds.includes(one));
    // a message without members tells a client that its own user was removed
    const removalNotice = {
      ...message,
      stId: this.company.createId(),
      cfgArgs: makeTree({ Action: groupAction, Members: "" }),
    };
    // This variant is pushed but not stored, so it won't show up in listMessages.
    for (const removedId of removedMemberIds) push(removedId, "IM.Msg", toMessageTree(removalNotice), session);
  }

  /**
   * Any member may rename a group, not just the leader.
   */
  renameGroup(context: SessionContext, id: string, name: string, minutesAgo?: number): void {
    const group = this.findGroupFor(context.user, id);
    if (group.name === name) return;
    group.name = name;
    this.sendGroupNotice(context, group, { Action: GroupAction.renamed, Name: name }, minutesAgo);
  }

  changeLeader(context: SessionContext, id: string, newLeaderId: number): void {
    const group = this.findGroupFor(context.user, id);
    // Comes before the leader check: when a former leader repeats the call after a lost response,
    // the change is already made and must not end in a refusal.
    if (group.leaderId === newLeaderId) return;
    this.requireLeader(context.user, group);
    if (!group.memberIds.includes(newLeaderId)) throw new Refusal("err.im.members", "", 400);
    group.leaderId = newLeaderId;
    this.sendGroupNotice(context, group, { Action: GroupAction.newLeader, Leader: newLeaderId });
  }
}

export const messageStoreOf = memoizeByOwner((company: Company) => new MessageStore(company));

/**
 * Defined after the class that uses it, which works because the methods run only once the module
 * has loaded.
 */
const toMessageTree = (message: MessageRecord): CConfig => writeColumns(messageColumns, new CConfig(), message, true);
