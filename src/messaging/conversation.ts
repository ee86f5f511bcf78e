import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import type { CConfig } from "../core/config.ts";
import { ReadTime } from "../core/date-time.ts";
import { BASE_IMSG_BASETYPE, type MessageRecord, userCutPoint } from "./records.ts";
import { latestOf, Unread } from "./unread.ts";

/** The other user's id, or the group's: those are too long for a number. */
export type ConJId = string | number;

export const ConJIDIsGrpID = (id: ConJId): boolean => /^\d+$/.test(String(id)) && BigInt(id) >= userCutPoint;

/** One message. Whoever holds it sees its changes. */
export class CImMsg {
  stId: string;
  nFrom = 0;
  stTo = "";
  /** Local "yyyy-mm-dd hh:mm:ss". */
  stTime = "";
  /** The server's own time, by which counts know which messages they know of. */
  stSent = "";
  stType: string = BASE_IMSG_BASETYPE.TXT;
  stBody = "";
  cfgArgs: CConfig;
  bSendFailure = false;
  /** Sent or received while this client was running. */
  bIsSendTxtSyn = false;
  /** Why its text could not be sent; "" when nobody knows. */
  stErrId = "";
  /** Of a text on its way: a second try is no second message. */
  stToken = "";
  /** Of a text that could not be sent: up to when its conversation was known then. One that is newer is this one. */
  stKnown = "";

  constructor(id: string | number, tree: CConfig) {
    this.stId = String(id);
    this.cfgArgs = tree;
    // biome-ignore lint/correctness/noConstructorReturn: the views follow every change, whoever makes it
    return shallowReactive(this);
  }

  AssignFrom(given: Partial<CImMsg>): this {
    const { stId, nFrom, stTo, stTime, stType, stBody, cfgArgs } = given;
    const known = Object.entries({ stId, nFrom, stTo, stTime, stType, stBody, cfgArgs });
    return Object.assign(this, Object.fromEntries(known.filter(([, value]) => value !== undefined)));
  }

  static read(record: MessageRecord): CImMsg {
    const message = new CImMsg(record.stId, record.cfgArgs);
    message.AssignFrom({ ...record, stTime: ReadTime(record.stSent), stType: record.stType || BASE_IMSG_BASETYPE.TXT });
    message.stSent = record.stSent;
    return message;
  }

  get stErrorIdMsg(): string {
    return this.stErrId && lpk(this.stErrId);
  }
  /** Others set the text itself, which no pack has as a key. */
  set stErrorIdMsg(text: string) {
    this.stErrId = text;
  }

  get attachment(): string {
    return this.stType === BASE_IMSG_BASETYPE.ATT ? this.cfgArgs.ReadQWord("", "ID") : "";
  }
}

/** One conversation, as the lists and the talk show it. */
export class CConJ {
  readonly stId: string;
  nGrpLeader = 0;
  /** The leader first. */
  gnMembers: number[] = [];
  /** Of a group, as it was given. */
  stName = "";
  /** The last change to the group, counted among those to all groups. */
  lastChange = 0;
  /** What the user has not seen, and what the other side has not seen of the user's own. */
  unread = new Unread();
  dstUnread = new Unread();
  bNeedSendAck = false;
  bNeedRetrive = true;
  bSafeTipShown = false;
  giMsgs: readonly CImMsg[] = [];
  /** The last contact, local; "" when there was none. */
  stTime = "";

  constructor(id: ConJId) {
    this.stId = String(id);
    // biome-ignore lint/correctness/noConstructorReturn: the views follow every change, whoever makes it
    return shallowReactive(this);
  }

  get isGroup(): boolean {
    return ConJIDIsGrpID(this.stId);
  }

  get nUnread(): number {
    return this.unread.count;
  }
  get nDstUnread(): number {
    return this.dstUnread.count;
  }

  /** The server's time of the last message that is known of. */
  get latest(): bigint {
    return latestOf(this.unread.latest, this.dstUnread.latest);
  }

  /** What the user could lose. */
  get hasUnsent(): boolean {
    return this.giMsgs.some(({ bSendFailure }) => bSendFailure);
  }

  setMembers(members: readonly number[], leader = this.nGrpLeader): void {
    this.nGrpLeader = leader;
    const others = [...new Set(members)].filter((id) => id !== leader);
    this.gnMembers = leader !== 0 ? [leader, ...others] : others;
  }
}
