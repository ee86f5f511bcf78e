/** Stores conversations: their members, messages, and how far each member has read. */
import { CConfig } from "../../src/core/config.ts";
import { writeColumns } from "../../src/core/record.ts";
import {
  BASE_IMSG_BASETYPE,
  type ConversationRecord,
  firstGroupId,
  GroupAction,
  type MessageRecord,
  messageColumns,
} from "../../src/messaging/records.ts";
import { type Call, Refusal } from "../area.ts";
import type { Company, Person } from "../company.ts";
import { memoizeByOwner } from "../memoize-by-owner.ts";
import { type ValueTree, values } from "../trees.ts";

export interface Group {
  id: string;
  name: string;
  leader: number;
  members: number[];
}

type Acting = Pick<Call, "user" | "push" | "session">;
type Given = Partial<Pick<MessageRecord, "stType" | "stBody">> & { args?: ValueTree; minutesAgo?: number };

const isGroupId = (id: string): boolean => BigInt(id) >= firstGroupId;

export class MessageStore {
  readonly groups = new Map<string, Group>();
  /** Messages by the conversation's key: a group's id, or the ids of two people, "1-2". */
  private readonly messages = new Map<string, MessageRecord[]>();
  /** Number of messages that a user has read, by the user's id and the conversation's key: "1 1-2". */
  private readonly readUpTo = new Map<string, number>();
  private readonly company: Company;
  private lastTime = 0;

  constructor(company: Company) {
    this.company = company;
  }

  /** Returns the key of a conversation. `id` is a group, or the other person. Throws if the user isn't in the group. */
  keyOf(user: number, id: string): string {
    if (/^\d+$/.test(id) && isGroupId(id)) {
      if (!this.groups.get(id)?.members.includes(user)) throw new Refusal("err.websvo.no_right", "", 403);
      return id;
    }
    return [user, this.company.person(Number(id)).id].sort((a, b) => a - b).join("-");
  }

  private peopleOf(key: string): number[] {
    return this.groups.get(key)?.members ?? [...new Set(key.split("-").map(Number))];
  }

  /** Returns the id of a conversation for one of its members: the group, or the other person. */
  private idFor(user: number, key: string): string {
    if (this.groups.has(key)) return key;
    return String(this.peopleOf(key).find((id) => id !== user) ?? user);
  }

  mayRead(user: Person, key: string): boolean {
    return this.peopleOf(key).includes(user.id) || this.mayAudit(user);
  }

  mayAudit({ account }: Person): boolean {
    return account !== undefined && (account.super || account.readable.includes("#instmsg.audit."));
  }

  // ---- reading ----

  private unread(user: number, key: string): number {
    const all = this.messages.get(key) ?? [];
    return all.slice(this.readUpTo.get(`${user} ${key}`) ?? 0).filter(({ nFrom }) => nFrom !== user).length;
  }

  /** Returns how many of the user's messages the other person hasn't read; 0 for groups. */
  dstUnread(user: number, id: string): number {
    const key = this.keyOf(user, id);
    const other = this.peopleOf(key).find((one) => one !== user);
    return this.groups.has(key) || other === undefined ? 0 : this.unread(other, key);
  }

  row(user: number, id: string): ConversationRecord {
    const key = this.keyOf(user, id);
    const group = this.groups.get(key);
    return {
      stConJId: id,
      nUnread: this.unread(user, key),
      nDstUnread: this.dstUnread(user, id),
      stLast: this.messages.get(key)?.at(-1)?.stSent ?? "0",
      stName: group?.name ?? "",
      nLeader: group?.leader ?? 0,
      stMembers: group?.members.join(",") ?? "",
    };
  }

  /** Returns a user's conversations, the latest one first. */
  rowsOf(user: number): ConversationRecord[] {
    const own = [...this.messages.keys()].filter((key) => this.peopleOf(key).includes(user));
    const rows = own.map((key) => this.row(user, this.idFor(user, key)));
    return rows.sort((a, b) => Number(b.stLast) - Number(a.stLast));
  }

  all(user: number, id: string): readonly MessageRecord[] {
    return this.messages.get(this.keyOf(user, id)) ?? [];
  }

  /** Marks a conversation as read. Tells the user's other devices and the other person. */
  read({ user, push, session }: Acting, id: string): void {
    const key = this.keyOf(user.id, id);
    const hasUnread = this.unread(user.id, key) > 0;
    this.readUpTo.set(`${user.id} ${key}`, this.messages.get(key)?.length ?? 0);
    if (!hasUnread) return;
    const time = this.messages.get(key)?.at(-1)?.stSent;
    push(user.id, "IM.Read", id, session, time);
    if (this.groups.has(key)) return;
    for (const other of this.peopleOf(key)) {
      if (other !== user.id) push(other, "IM.DstRead", String(user.id), undefined, time);
    }
  }

  // ---- writing ----

  /** Adds a message, and sends it to all members except those in `without`, and to the author's other devices. */
  write({ user, push, session }: Acting, id: string, given: Given, without: readonly number[] = []): MessageRecord {
    const key = this.keyOf(user.id, id);
    const { stType = BASE_IMSG_BASETYPE.TXT, stBody = "", args = {}, minutesAgo = 0 } = given;
    // times must be unique, because clients compare them to find out which messages have been read
    this.lastTime = Math.max(this.lastTime + 1, (Date.now() - minutesAgo * 60_000) * 1000);
    const message: MessageRecord = {
      stId: this.company.nextId(),
      nFrom: user.id,
      stTo: id,
      stSent: String(this.lastTime),
      stType,
      stBody,
      cfgArgs: values(args),
    };
    this.messages.set(key, [...(this.messages.get(key) ?? []), message]);
    const readers = this.peopleOf(key).filter((one) => !without.includes(one));
    for (const one of readers) push(one, "IM.Msg", asTree(message), session);
    return message;
  }

  // ---- groups ----

  private requireLeader({ id, account }: Person, group: Group): void {
    if (group.leader !== id && !account?.super) throw new Refusal("err.websvo.no_right", "", 403);
  }

  private groupFor(user: Person, id: string): Group {
    const group = this.groups.get(id);
    if (!group?.members.includes(user.id)) throw new Refusal("err.websvo.no_right", "", 403);
    return group;
  }

  create(acting: Acting, members: readonly number[], minutesAgo?: number): Group {
    const { id: leader } = acting.user;
    const all = [...new Set([leader, ...members])];
    if (all.length < 3 || all.some((id) => !this.company.people.has(id))) throw new Refusal("err.im.members", "", 400);
    const group = { id: this.company.nextId(), name: "", leader, members: all };
    this.groups.set(group.id, group);
    this.writeNotice(
      acting,
      group,
      { Action: GroupAction.created, Leader: leader, Name: "", Members: all.join(",") },
      minutesAgo,
    );
    return group;
  }

  private writeNotice(acting: Acting, group: Group, args: ValueTree, minutesAgo?: number): void {
    this.write(acting, group.id, { stType: BASE_IMSG_BASETYPE.GRP, args, minutesAgo });
  }

  // All following changes to groups are idempotent, because clients repeat a call if the response got lost.

  add(acting: Acting, id: string, members: readonly number[]): void {
    const group = this.groupFor(acting.user, id);
    const added = members.filter((one) => !group.members.includes(one) && this.company.people.has(one));
    if (added.length === 0) return;
    group.members = [...group.members, ...added];
    this.writeNotice(acting, group, { Action: GroupAction.added, Members: added.join(",") });
  }

  remove(acting: Acting, id: string, members: readonly number[]): void {
    const { user, push, session } = acting;
    const isLeaving = members.length === 1 && members[0] === user.id;
    if (isLeaving && this.groups.get(id)?.members.includes(user.id) === false) return;
    const group = this.groupFor(user, id);
    if (!isLeaving) this.requireLeader(user, group);
    if (members.includes(group.leader)) throw new Refusal("err.im.leader_stays", "", 403);
    const Action = isLeaving ? GroupAction.left : GroupAction.removed;
    const removed = members.filter((one) => group.members.includes(one));
    if (removed.length === 0) return;
    const message = this.write(
      acting,
      id,
      { stType: BASE_IMSG_BASETYPE.GRP, args: { Action, Members: removed.join(",") } },
      removed,
    );
    group.members = group.members.filter((one) => !removed.includes(one));
    // a message without members tells a client that its own user was removed
    const ownRemoval = { ...message, stId: this.company.nextId(), cfgArgs: values({ Action, Members: "" }) };
    for (const one of removed) push(one, "IM.Msg", asTree(ownRemoval), session);
  }

  rename(acting: Acting, id: string, name: string, minutesAgo?: number): void {
    const group = this.groupFor(acting.user, id);
    if (group.name === name) return;
    group.name = name;
    this.writeNotice(acting, group, { Action: GroupAction.renamed, Name: name }, minutesAgo);
  }

  changeLeader(acting: Acting, id: string, leader: number): void {
    const group = this.groupFor(acting.user, id);
    if (group.leader === leader) return;
    this.requireLeader(acting.user, group);
    if (!group.members.includes(leader)) throw new Refusal("err.im.members", "", 400);
    group.leader = leader;
    this.writeNotice(acting, group, { Action: GroupAction.newLeader, Leader: leader });
  }
}

export const messagesOf = memoizeByOwner((company: Company) => new MessageStore(company));

const asTree = (message: MessageRecord): CConfig => writeColumns(messageColumns, new CConfig(), message, true);
