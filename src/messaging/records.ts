/** What travels of messages, between client and server: the practice server reads and writes the same columns. */
import { NOT_VALID_Number } from "../core/date-time.ts";
import { bool, dword, type Fields, sentIfGiven, sentIfNonZero, qword, rows, signed, subtree, text } from "../core/record.ts";

/** TEMPSYS never travels: lines that the client adds for itself. */
export const BASE_IMSG_BASETYPE = { TXT: "TXT", ATT: "ATT", GRP: "GRP", TEMPSYS: "TEMPSYS" } as const;

/** What a line about a group tells. */
export const GroupAction = { created: 0, added: 1, removed: 2, renamed: 3, newLeader: 4, left: 5 } as const;

/** The arguments of such a line; each action has its own of them. */
export const groupChange = {
  nAction: dword("Action"),
  stMembers: text("Members"),
  stName: text("Name"),
  nLeader: dword("Leader"),
};
export type GroupChange = Partial<Fields<typeof groupChange>>;

/** Users' ids lie below, groups' ids do not. */
export const userCutPoint = 4294967295n;

const moment = (wire: string) => qword(wire, String(NOT_VALID_Number));

/** Also the event "IM.Msg". */
export const messageColumns = {
  stId: text("ID"),
  nFrom: dword("From"),
  stTo: qword("To"),
  stSent: moment("Time"),
  stType: text("Type"),
  stBody: text("Body"),
  cfgArgs: subtree("Args"),
};
export type MessageRecord = Fields<typeof messageColumns>;

export const conversationColumns = {
  /** The other user or the group. */
  stConJId: qword("ID"),
  nUnread: dword("Unread"),
  /** How many of the user's latest messages the other side has not read. */
  nDstUnread: dword("DstUnread"),
  /** The last message that the counts know of. */
  stLast: moment("Time"),
  stName: text("Name"),
  nLeader: dword("Leader"),
  stMembers: text("Members"),
};
export type ConversationRecord = Fields<typeof conversationColumns>;

export const conversationPage = { bMore: bool("More"), rows: rows("Content", conversationColumns, 3) };
export const messagePage = { nDstUnread: dword("DstUnread"), messages: rows("Content", messageColumns, 3) };

/** What a user asks for another user, whose messages they may read. */
const asUser = { nAsUID: sentIfGiven(dword("AsUID")) };
export const asked = {
  conversations: { nOffset: dword("Offset"), nLimit: dword("Limit"), ...asUser },
  existence: { stBuddy2: qword("Buddy2"), ...asUser },
  messages: { stConJId: qword("ConJ"), nLimit: dword("Limit") },
  /** Below 0: older than the last message, else newer; without one, the newest. Perhaps only those before a time. */
  history: {
    stConJId: qword("ConJ"),
    nLimit: signed("Limit"),
    stLastMsg: sentIfGiven(text("LastMsg")),
    stBefore: sentIfNonZero(qword("Before")),
    ...asUser,
  },
  /** One token makes one message: the client asks again when an answer got lost. */
  text: { stConJId: qword("To"), stMsg: text("Body"), stToken: text("Token") },
};

/** Joined by commas; a single one may be a number. */
export const idsOf = (list: string | number): number[] =>
  String(list)
    .split(",")
    .filter((id) => id !== "")
    .map(Number);
