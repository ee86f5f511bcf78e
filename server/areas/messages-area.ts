/** Routes for messages and groups. */
import { CConfig } from "../../src/core/config.ts";
import { readColumns, writeColumns } from "../../src/core/record.ts";
import {
  BASE_IMSG_BASETYPE,
  conversationColumns,
  conversationPageColumns,
  messagePageColumns,
  parseIds,
  requestColumns,
} from "../../src/messaging/records.ts";
import { type Area, type Call, Refusal } from "../area.ts";
import type { Company } from "../company.ts";
import { type ValueTree, values } from "../trees.ts";
import { takeUpload } from "../uploads.ts";
import { messagesOf } from "./messages.ts";
import { addSampleMessages } from "./messages-seeds.ts";

const answer = (columns: Parameters<typeof writeColumns>[0], given: object): CConfig =>
  writeColumns(columns, new CConfig(), given, true);

/** Reads the duration of a voice message from the request's header. Other files have none. */
function supplementsOf({ header }: Call): ValueTree {
  // Returns a tree that can be spread into a message's arguments: a duration of 7 gives `{
  // Supplements: { Duration: 7 } }`, and 0 or a missing header gives an empty object, so that no
  // Supplements key is written.
  const tree = new CConfig();
  try {
    // decodeURIComponent throws on a malformed escape such as "%E0%A4". The catch turns that into
    // a refusal with status 400, which names the header.
    tree.OpenIni(decodeURIComponent(header("x-supplements") ?? ""));
  } catch {
    throw new Refusal("err.websvo.invalid_header", "X-Supplements", 400);
  }
  const Duration = tree.ReadDWord("", "Duration");
  return Duration > 0 ? { Supplements: { Duration } } : {};
}

export default function messagesArea(company: Company): Area {
  // The store is memoized by company, so other code that calls messagesOf with this company works
  // on the same conversations.
  const store = messagesOf(company);
  addSampleMessages(store, company);
  const replies = new Map<string, CConfig>();
  /** Runs `make` once for each token, and returns its result to repeated calls: clients repeat a call if the response got lost. */
  const once = ({ user, body }: Call, make: () => CConfig): CConfig => {
    const token = body.ReadString("", "Token");
    if (token === "") return make();
    // The user's id keeps equal tokens of two users apart. The members are part of the key too, so
    // a token used again with another list of members runs `make` again: "4 abc 1,2" and "4 abc
    // 1,3" are two entries.
    const key = `${user.id} ${token} ${body.ReadString("", "Members")}`;
    // If `make` throws, nothing is stored, so a repeated call after a refusal is tried afresh.
    const response = replies.get(key) ?? make();
    replies.set(key, response);
    return response;
  };

  /** Returns the id of the user whose conversations are read. Reading those of other users needs a permission. */
  const readerOf = ({ user, body }: Call): number => {
    if (!body.IsValueExist("", "AsUID")) return user.id;
    // The permission is checked whenever AsUID is present, even if it names the caller.
    if (!store.mayAudit(user)) throw new Refusal("err.websvo.no_right", "", 403);
    return body.ReadDWord("", "AsUID");
  };
  const conversations = (call: Call): CConfig => {
    const { nOffset, nLimit } = readColumns(requestColumns.conversations, call.body);
    const all = store.rowsOf(readerOf(call));
    // One page is cut from the full list, latest conversation first. With 45 rows, offset 20 and
    // limit 20, it returns rows 20 to 39, and bMore is true because 45 > 40.
    return answer(conversationPageColumns, {
      bMore: all.length > nOffset + nLimit,
      rows: all.slice(nOffset, nOffset + nLimit),
    });
  };
  const group = ({ body }: Call) => ({
    id: body.ReadQWord("", "GID"),
    members: parseIds(body.ReadString("", "Members")),
  });

  return {
    "POST /KVB/GEN/IM/GetConJs": conversations,
    "POST /KVB/GEN/IM/GetHistoryConJs": conversations,
    "POST /KVB/GEN/IM/IsConJExist": (call) => {
      const { stBuddy2 } = readColumns(requestColumns.existence, call.body);
      // Only the last message matters here. A conversation without messages gives Exist false and
      // Time 0, but a group that the reader isn't in is refused by the store.
      const last = store.all(readerOf(call), stBuddy2).at(-1);
      return values({ Exist: last !== undefined, Time: BigInt(last?.stSent ?? 0) });
    },
    "POST /KVB/GEN/IM/GetMsgs": (call) => {
      const { stConJId, nLimit } = readColumns(requestColumns.messages, call.body);
      const messages = store.all(call.user.id, stConJId).slice(-nLimit);
      // Fetching messages also marks the conversation as read, which may push events to the user's
      // other sessions and to the other person. GetHistoryMsgs leaves the read state alone.
      store.read(call, stConJId);
      return answer(messagePageColumns, { nDstUnread: store.dstUnread(call.user.id, stConJId), messages });
    },
    "POST /KVB/GEN/IM/GetHistoryMsgs": (call) => {
      const { stConJId, nLimit, stLastMsg, stBefore } = readColumns(requestColumns.history, call.body);
      // Times are strings of microseconds, so they are compared as BigInt, not as text. A message
      // sent exactly at stBefore is left out.
      const isOlder = ({ stSent }: { stSent: string }) => stBefore === undefined || BigInt(stSent) < BigInt(stBefore);
      const all = store.all(readerOf(call), stConJId).filter(isOlder);
      const at = all.findIndex(({ stId }) => stId === stLastMsg);
      // The search runs on the filtered list, so an stLastMsg that isn't older than stBefore
      // counts as not found too. Without stLastMsg, `at` is -1 and no error is thrown.
      if (stLastMsg !== undefined && at < 0) throw new Refusal("err.im.no_message", stLastMsg, 404);
      // A negative nLimit asks for messages before stLastMsg. With `at` 6 and nLimit -4 this takes
      // indexes 2 to 5; with `at` 2 the start is held at 0 and only indexes 0 and 1 are left.
      // Without Math.max, a negative start would count from the end of the list.
      const older = all.slice(Math.max(0, at + nLimit), Math.max(0, at));
      // Without stLastMsg the newest nLimit messages are returned. A positive nLimit returns those
      // after stLastMsg: `at` 6 and nLimit 4 take indexes 7 to 10. In both directions stLastMsg
      // itself is left out.
      const messages = at < 0 ? all.slice(-nLimit) : nLimit < 0 ? older : all.slice(at + 1, at + 1 + nLimit);
      return answer(messagePageColumns, { nDstUnread: 0, messages });
    },
    "POST /KVB/GEN/IM/SendTxt": (call) =>
      once(call, () => {
        const { stConJId, stMsg } = readColumns(requestColumns.text, call.body);
        // Trimming is only for this test: the message is stored with its spaces as they came.
        if (stMsg.trim() === "") throw new Refusal("err.im.empty", "", 400);
        const { stId, stSent } = store.write(call, stConJId, { stBody: stMsg });
        return values({ ID: stId, Time: BigInt(stSent) });
      }),
    "POST /KVB/GEN/IM/SendAtt": (call) => {
      // The conversation's id is in the query, because the body of this call is the uploaded file.
      const id = call.query.get("to_id") ?? "";
      const supplements = supplementsOf(call);
      // throws if the user isn't in the conversation
      const key = store.keyOf(call.user.id, id);
      return takeUpload(
        call,
        (user) => store.mayRead(user, key),
        ([ID, Name, Type], tree) => {
          const args = { ID: BigInt(ID), Name, Type, ...supplements };
          // The message can only be written here, once the upload has given the file's id, name
          // and type. Writing it also pushes it to the members.
          const message = store.write(call, id, { stType: BASE_IMSG_BASETYPE.ATT, args });
          tree.Insert("Supplements", message.cfgArgs.ObtainSubkeyIfExist("Supplements"));
          tree.WriteQWord("", "Time", message.stSent);
        },
      );
    },
    "PUT /KVB/GEN/IM/Ack": (call) => {
      const id = call.body.ReadQWord("", "ConJ");
      store.read(call, id);
      // Read after marking, from the same conversation: the time of its last message, or 0 if it
      // has none.
      return values({ Time: BigInt(store.row(call.user.id, id).stLast) });
    },
    "POST /KVB/GEN/IM/GetGroup": ({ user, body }) =>
      answer(conversationColumns, store.row(user.id, body.ReadQWord("", "GID"))),
    "POST /KVB/GEN/IM/Create": (call) =>
      once(call, () => values({ GID: BigInt(store.create(call, group(call).members).id) })),
    "PUT /KVB/GEN/IM/AddMembers": (call) => void store.add(call, group(call).id, group(call).members),
    "PUT /KVB/GEN/IM/RemoveMembers": (call) => void store.remove(call, group(call).id, group(call).members),
    "PUT /KVB/GEN/IM/Rename": (call) => void store.rename(call, group(call).id, call.body.ReadString("", "Name")),
    "PUT /KVB/GEN/IM/ChangeLeader": (call) =>
      void store.changeLeader(call, group(call).id, call.body.ReadDWord("", "ID")),
  };
}
