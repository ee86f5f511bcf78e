import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import type { CConfig } from "../core/config.ts";
import { formatStoredTime } from "../core/date-time.ts";
import { firstGroupId, type MessageRecord, messageTypes } from "./records.ts";
import { latestTimeOf, UnreadCount } from "./unread.ts";

/** Id of the other user or the group. Group ids have 64 bits and are kept as text. */
export type ConversationId = string | number;

export const isGroupId = (id: ConversationId): boolean => /^\d+$/.test(String(id)) && BigInt(id) >= firstGroupId;

/** A message. Reactive. */
export class CImMsg {
  stId: string;
  nFrom = 0; // the sender's user id
  stTo = ""; // id of the user or group that gets the message
  stTime = ""; // local time, "yyyy-mm-dd hh:mm:ss"
  stSent = ""; // when the server received the message, in µs
  stType: string = messageTypes.TXT;
  stBody = "";
  cfgArgs: CConfig; // details, such as the name of a file
  bSendFailure = false;
  bIsSendTxtSyn = false; // true if it was sent or received since the page opened, not loaded from the history
  stErrId = ""; // error id if sending has failed; "" if the reason is unknown
  stToken = ""; // sent with each retry, so that the server creates only one message
  stKnown = ""; // time of the conversation's latest message when this text couldn't be sent

  constructor(id: string | number, tree: CConfig) {
    this.stId = String(id);
    this.cfgArgs = tree;
    // biome-ignore lint/correctness/noConstructorReturn: reactive, so that views show every change
    return shallowReactive(this);
  }

  AssignFrom(given: Partial<CImMsg>): this {
    const { stId, nFrom, stTo, stTime, stType, stBody, cfgArgs } = given;
    const entries = Object.entries({ stId, nFrom, stTo, stTime, stType, stBody, cfgArgs });
    return Object.assign(this, Object.fromEntries(entries.filter(([, value]) => value !== undefined)));
  }

  static fromRecord(record: MessageRecord): CImMsg {
    const message = new CImMsg(record.stId, record.cfgArgs);
    message.AssignFrom({
      ...record,
      stTime: formatStoredTime(record.stSent),
      stType: record.stType || messageTypes.TXT,
    });
    message.stSent = record.stSent;
    return message;
  }

  get stErrorIdMsg(): string {
    return this.stErrId && lpk(this.stErrId);
  }
  /** Third-party code sets a text instead of an error id; `lpk` returns it unchanged. */
  set stErrorIdMsg(text: string) {
    this.stErrId = text;
  }

  get attachmentId(): string {
    return this.stType === messageTypes.ATT ? this.cfgArgs.ReadQWord("", "ID") : "";
  }
}

/** A conversation with a user or a group. Reactive. */
export class CConJ {
  readonly stId: string;
  nGrpLeader = 0; // user id
  gnMembers: number[] = []; // user ids; the group's leader comes first
  stName = ""; // name of a group; "" if it has none
  /** Value of `groupChangeCount` at the latest change of this group. Older responses must not overwrite it. */
  lastGroupChangeNumber = 0;
  /** Messages that the user hasn't seen. */
  unreadCount = new UnreadCount();
  /** The user's messages that the other side hasn't seen. */
  unreadByOthers = new UnreadCount();
  bNeedSendAck = false; // the server doesn't know yet that the user has read the messages
  bNeedRetrive = true;
  bSafeTipShown = false;
  giMsgs: readonly CImMsg[] = [];
  stTime = ""; // local time of the last message; "" if there is none

  constructor(id: ConversationId) {
    this.stId = String(id);
    // biome-ignore lint/correctness/noConstructorReturn: reactive, so that views show every change
    return shallowReactive(this);
  }

  get isGroup(): boolean {
    return isGroupId(this.stId);
  }

  get nUnread(): number {
    return this.unreadCount.count;
  }
  get nDstUnread(): number {
    return this.unreadByOthers.count;
  }

  /** The server's time of the latest known message. */
  get latestTime(): bigint {
    return latestTimeOf(this.unreadCount.latest, this.unreadByOthers.latest);
  }

  /** True if the conversation has a message that couldn't be sent. Removing the conversation would lose it. */
  get hasUnsent(): boolean {
    return this.giMsgs.some(({ bSendFailure }) => bSendFailure);
  }

  setMembers(memberIds: readonly number[], leaderId = this.nGrpLeader): void {
    this.nGrpLeader = leaderId;
    const otherIds = [...new Set(memberIds)].filter((id) => id !== leaderId);
    this.gnMembers = leaderId !== 0 ? [leaderId, ...otherIds] : otherIds;
  }
}
