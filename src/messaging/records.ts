/** Columns of messages and conversations in requests and responses. The practice server also uses them. */
import { unsetTime } from "../core/date-time.ts";
import {
  bool,
  dword,
  qword,
  rows,
  sentIfGiven,
  sentIfNonZero,
  signed,
  subtree,
  text,
  type ValuesOf,
} from "../core/record.ts";

/** Types of messages. */
export const messageTypes = {
  TXT: "TXT", // a text message
  ATT: "ATT", // an attachment
  GRP: "GRP", // a change of the group
  TEMPSYS: "TEMPSYS", // a note that the client adds and never sends
} as const;

/** The value `nAction` of a message about a change of a group. */
export const GroupAction = { created: 0, added: 1, removed: 2, renamed: 3, newLeader: 4, left: 5 } as const;

/** Arguments of a message about a change of a group. Each action uses some of them. */
export const groupChangeColumns = {
  nAction: dword("Action"),
  stMembers: text("Members"),
  stName: text("Name"),
  nLeader: dword("Leader"),
};
export type GroupChange = Partial<ValuesOf<typeof groupChangeColumns>>;

/** Smaller ids are ids of users, or `noUserId`. */
export const firstGroupId = 4294967296n;

const makeTimeColumn = (serverName: string) => qword(serverName, String(unsetTime));

/** Columns of a message, in responses and in the pushed event "IM.Msg". */
export const messageColumns = {
  stId: text("ID"),
  nFrom: dword("From"),
  stTo: qword("To"),
  stSent: makeTimeColumn("Time"),
  stType: text("Type"),
  stBody: text("Body"),
  cfgArgs: subtree("Args"),
};
export type MessageRecord = ValuesOf<typeof messageColumns>;

export const conversationColumns = {
  /** Id of the other user or the group. */
  stConJId: qword("ID"),
  nUnread: dword("Unread"),
  /** Number of the user's latest messages that the other side hasn't read. */
  nDstUnread: dword("DstUnread"),
  /** Time of the last message that the counts include. */
  stLast: makeTimeColumn("Time"),
  stName: text("Name"),
  nLeader: dword("Leader"),
  stMembers: text("Members"),
};
export type ConversationRecord = ValuesOf<typeof conversationColumns>;

export const conversationPageColumns = { bMore: bool("More"), rows: rows("Content", conversationColumns, 3) };
export const messagePageColumns = { nDstUnread: dword("DstUnread"), messages: rows("Content", messageColumns, 3) };

/** Id of another user whose conversations are audited. */
const auditedUserColumn = { nAsUID: sentIfGiven(dword("AsUID")) };
export const requestColumns = {
  conversations: { nOffset: dword("Offset"), nLimit: dword("Limit"), ...auditedUserColumn },
  existence: { stBuddy2: qword("Buddy2"), ...auditedUserColumn },
  messages: { stConJId: qword("ConJ"), nLimit: dword("Limit") },
  /** A negative limit returns messages before `stLastMsg`, a positive one those after it. Without it, the newest. */
  history: {
    stConJId: qword("ConJ"),
    nLimit: signed("Limit"),
    stLastMsg: sentIfGiven(text("LastMsg")),
    stBefore: sentIfNonZero(qword("Before")),
    ...auditedUserColumn,
  },
  /** The server creates only one message per token, because clients repeat the request if the response got lost. */
  text: { stConJId: qword("To"), stMsg: text("Body"), stToken: text("Token") },
};

/** Parses ids that are joined by commas. */
export const parseIds = (list: string | number): number[] =>
  String(list)
    .split(",")
    .filter((id) => id !== "")
    .map(Number);
