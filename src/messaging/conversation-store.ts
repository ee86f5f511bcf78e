/** The conversations and messages that the client holds, and what is unread in them. No requests here. */
import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { GetNowDateTime, ReadTime } from "../core/date-time.ts";
import { FormatBigId } from "../core/numbers.ts";
import { Service } from "../model/service.ts";
import { namesOf, userName } from "../model/user-names.ts";
import { CConJ, CImMsg, ConJIDIsGrpID, type ConJId } from "./conversation.ts";
import { type ConversationRecord, idsOf } from "./records.ts";

/** The recent table holds no more; whoever has been silent the longest makes room. */
const mostConversations = 200;

/** What changes in a group; ids are joined by commas. */
export interface GroupInfo {
  nLeader?: number;
  stGrpName?: string;
  stMembers?: ConJId;
  stAddMembers?: ConJId;
  stRemoveMembers?: ConJId;
}

/** All of a conversation, or what was sent up to a time. */
interface ReadUpTo {
  stConJId: ConJId;
  stUpTo?: string;
}

export interface NewConJ {
  stConJId: ConJId;
  nLeader?: number;
  stMembers?: string;
  stTime?: string;
}

type Named = Pick<CConJ, "stId" | "stName" | "gnMembers">;
export interface NameOptions {
  bIsUseAsyn?: boolean;
  /** Gets the name, also one that has to be asked for first. */
  fnGetConJNameCb?(name: string): void;
}

export abstract class ConversationStore extends Service {
  path = "/KVB/GEN/IM";
  /** Each in the order in which it shows. */
  readonly tables = shallowReactive({
    recent: [] as readonly CConJ[],
    history: [] as readonly CConJ[],
    audit: [] as readonly CConJ[],
  });
  /** The conversation that the user has open: no list drops it. */
  stOpenConJId = "";
  /** Something is typed there, and would be out of reach without its row. */
  isBegunIn: (id: string) => boolean = () => false;
  protected nMaxMsgs = 20;
  /** How many changes to groups are known: an answer knows of those that there were when it was asked for. */
  protected groupChanges = 0;
  /** After how many of them a conversation has gone: an answer that was overtaken doesn't bring it back. */
  protected readonly gone = new Map<string, number>();
  private readonly messages = new Map<string, CImMsg>();

  ConJIDIsGrpID = ConJIDIsGrpID;

  // ---- conversations ----

  protected recent(id: ConJId): CConJ | undefined {
    return this.tables.recent.find((conj) => conj.stId === String(id));
  }

  IsConJModelExist = (id: ConJId): boolean => this.recent(id) !== undefined;

  GetConJById(id: ConJId): CConJ | undefined {
    const { history, audit } = this.tables;
    return this.recent(id) ?? [...history, ...audit].find((conj) => conj.stId === String(id));
  }

  AddConJ(given: NewConJ): CConJ {
    const conj = new CConJ(given.stConJId);
    conj.setMembers(idsOf(given.stMembers ?? ""), given.nLeader);
    conj.stTime = given.stTime ?? "";
    conj.lastChange = this.gone.get(conj.stId) ?? 0;
    this.tables.recent = [conj, ...this.tables.recent.filter(({ stId }) => stId !== conj.stId)];
    return conj;
  }

  ToTop(id: ConJId): void {
    const conj = this.recent(id);
    if (conj) this.tables.recent = [conj, ...this.tables.recent.filter((one) => one !== conj)];
  }

  RemoveTblConJById(id: ConJId): void {
    this.tables.recent = this.tables.recent.filter(({ stId }) => stId !== String(id));
    this.groupChanges += 1;
    this.gone.set(String(id), this.groupChanges);
  }

  IsConJOverFlow = (): boolean => this.tables.recent.length > mostConversations;

  /** Whoever was written to the longest ago; one just begun has nothing to be old by. */
  GetFarContactConJ(): string {
    const old = this.tables.recent.filter((conj) => conj.stTime !== "" && !this.mustStay(conj));
    // a search brings somebody to the top without a word being written
    return old.reduce((far, conj) => (far && far.stTime < conj.stTime ? far : conj), old[0])?.stId ?? "";
  }

  /** Somebody has just written there, at this time of the server: the phone's clock may be wrong. */
  Contacted(id: ConJId, stSent = ""): void {
    this.change(id, () => ({ stTime: ReadTime(stSent) || GetNowDateTime() }));
    this.ToTop(id);
  }

  protected mustStay(conj: CConJ): boolean {
    return conj.stId === this.stOpenConJId || conj.hasUnsent || this.isBegunIn(conj.stId);
  }

  UpdateConJInfo(o: GroupInfo & { stConJId: ConJId }): void {
    const conj = this.GetConJById(o.stConJId);
    if (!conj) return;
    const members = o.stMembers === undefined ? conj.gnMembers : idsOf(o.stMembers);
    const removed = idsOf(o.stRemoveMembers ?? "");
    const left = [...members, ...idsOf(o.stAddMembers ?? "")].filter((id) => !removed.includes(id));
    const leader = o.nLeader ?? conj.nGrpLeader;
    // while nobody here knows the others, a new one alone would pass for the whole group
    if (members.length > 0) conj.setMembers(left, removed.includes(leader) ? 0 : leader);
    conj.stName = o.stGrpName ?? conj.stName;
    this.groupChanges += 1;
    conj.lastChange = this.groupChanges;
  }

  /** What the server says of a conversation; whoever holds it sees the change. */
  protected take(row: ConversationRecord, held?: CConJ, changesThen = this.groupChanges): CConJ {
    const conj = held ?? new CConJ(row.stConJId);
    // an answer that was overtaken leaves the group as it is
    if (conj.lastChange <= changesThen) {
      conj.stName = row.stName;
      conj.setMembers(idsOf(row.stMembers), row.nLeader);
    }
    conj.stTime = ReadTime(row.stLast) || conj.stTime;
    conj.unread = conj.unread.counted(row.nUnread, row.stLast);
    conj.dstUnread = conj.dstUnread.counted(row.nDstUnread, row.stLast);
    // what it counts may not be here yet
    if (conj.nUnread > 0) Object.assign(conj, { bNeedSendAck: true, bNeedRetrive: true });
    return conj;
  }

  // ---- names ----

  /** A group that was given no name is called by its members, and by its number while nobody knows them. */
  GetConJName(asked: Named & NameOptions): string {
    const name = this.nameOf(asked);
    const { bIsUseAsyn, fnGetConJNameCb, stId } = asked;
    if (bIsUseAsyn && fnGetConJNameCb) {
      const found = name === "" && !ConJIDIsGrpID(stId) ? models().GetUserMgr().fetchName(Number(stId)) : name;
      void Promise.resolve(found).then((known) => fnGetConJNameCb(known));
    }
    return name;
  }

  private nameOf({ stId, stName, gnMembers }: Named): string {
    if (!ConJIDIsGrpID(stId)) return userName(Number(stId));
    return stName || namesOf(gnMembers) || FormatBigId(stId);
  }

  GetMembersName = (members: string): string => namesOf(idsOf(members));

  // ---- messages ----

  SetConJMaxMsgCount(count: number): void {
    this.nMaxMsgs = count;
  }

  IsMsgExist = (id: string): boolean => this.messages.has(String(id));
  GetMsgEntityById = (id: string): CImMsg | undefined => this.messages.get(String(id));

  AddMsgToTbl(message: CImMsg): void {
    // pages of others may hand over plain records, and get the same ones back
    if (!(message instanceof CImMsg)) Object.setPrototypeOf(message, CImMsg.prototype);
    this.messages.set(message.stId, message);
  }

  /** The record that is held under this id already, with what has been read of it now. */
  protected hold(message: CImMsg): CImMsg {
    const held = this.messages.get(message.stId)?.AssignFrom(message) ?? message;
    this.AddMsgToTbl(held);
    return held;
  }

  GetConJMsgs = (id: ConJId): readonly CImMsg[] => this.recent(id)?.giMsgs ?? [];

  /** Whether the oldest message had to go; those that were never sent stay, however many they are. */
  AddConJMsg({ stConJId, iMsg }: { stConJId: ConJId; iMsg: CImMsg }): boolean {
    this.AddMsgToTbl(iMsg);
    const conj = this.recent(stConJId);
    if (!conj) return false;
    const tooMany = Math.max(0, conj.giMsgs.length + 1 - this.nMaxMsgs);
    const dropped = conj.giMsgs.filter(({ bSendFailure }) => !bSendFailure).slice(0, tooMany);
    conj.giMsgs = [...conj.giMsgs.filter((one) => !dropped.includes(one)), iMsg];
    return dropped.length > 0;
  }

  FindConJMsg = (id: ConJId, message: string): CImMsg | undefined =>
    this.GetConJMsgs(id).find(({ stId }) => stId === message);

  /** Files are known by their attachment: the message got its id on the server. */
  FindConJAtt(id: ConJId, attachment: string): CImMsg | undefined {
    if (attachment === "") return undefined;
    return this.GetConJMsgs(id).find((one) => !one.bSendFailure && one.attachment === attachment);
  }

  RemoveConJMsg({ stConJId, iMsg }: { stConJId: ConJId; iMsg: CImMsg }): void {
    const conj = this.recent(stConJId);
    if (conj) conj.giMsgs = conj.giMsgs.filter((one) => one !== iMsg);
  }

  // ---- what is unread ----

  private change(id: ConJId, changed: (conj: CConJ) => Partial<CConJ>): void {
    const conj = this.recent(id);
    if (conj) Object.assign(conj, changed(conj));
  }

  /** The server's time tells whether a count knows of the message already; without one it is the latest. */
  AddOneConJUnReadCount(id: ConJId, sent?: string): void {
    this.change(id, ({ unread }) => ({ unread: unread.arrived(sent) }));
  }
  /** `isTold`: the server knows it. */
  ClearConJUnReadCount({ stConJId, stUpTo, isTold = false }: ReadUpTo & { isTold?: boolean }): void {
    this.change(stConJId, ({ unread }) => ({ unread: unread[isTold ? "read" : "shown"](stUpTo) }));
  }
  GetConJUnReadCount = (id: ConJId): number => this.recent(id)?.nUnread ?? 0;
  HasUnreadMsgForView = (): boolean => this.tables.recent.some(({ nUnread }) => nUnread > 0);

  /** After each own message; nobody waits for having read their own. */
  AddOneConJDstUnReadCount({ stConJId, stSent }: { stConJId: ConJId; stSent?: string }): void {
    if (String(stConJId) === String(models().GetAppMgr().GetLoginUserId())) return;
    this.change(stConJId, ({ dstUnread }) => ({ dstUnread: dstUnread.arrived(stSent) }));
  }
  ClearConJDstUnReadCount({ stConJId, stUpTo }: ReadUpTo): void {
    this.change(stConJId, ({ dstUnread }) => ({ dstUnread: dstUnread.read(stUpTo) }));
  }
  GetConJDstUnReadCount = (id: ConJId): number => this.recent(id)?.nDstUnread ?? 0;

  MarkNeedSendAck(id: ConJId, isNeeded: boolean): void {
    this.change(id, () => ({ bNeedSendAck: isNeeded }));
  }
  IsConJNeedSendAck = (id: ConJId): boolean => this.recent(id)?.bNeedSendAck ?? false;
  IsConJNeedRetrive = (id: ConJId): boolean => this.recent(id)?.bNeedRetrive ?? false;

  IsShowSafeTip = (id: ConJId): boolean => !this.recent(id)?.bSafeTipShown;
  SetConJSafeTipShown(id: ConJId, isShown: boolean): void {
    this.change(id, () => ({ bSafeTipShown: isShown }));
  }
}
