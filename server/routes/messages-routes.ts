/** Routes for messages and groups. */
import { CConfig } from "../../src/core/config.ts";
import { readColumns, writeColumns } from "../../src/core/record.ts";
import {
  conversationColumns,
  conversationPageColumns,
  messagePageColumns,
  messageTypes,
  parseIds,
  requestColumns,
} from "../../src/messaging/records.ts";
import type { Company } from "../company.ts";
import { type ApiCall, Refusal, type Routes } from "../routes.ts";
import { makeTree, type ValueTree } from "../trees.ts";
import { storeUpload } from "../uploads.ts";
import { messageStoreOf } from "./messages.ts";
import { addSampleMessages } from "./messages-seeds.ts";

const makeResponse = (columns: Parameters<typeof writeColumns>[0], values: object): CConfig =>
  writeColumns(columns, new CConfig(), values, true);

/** Reads the duration of a voice message from the request's header. Other files have none. */
function readVoiceSupplements({ header }: ApiCall): ValueTree {
  // The header holds URL-encoded INI text. `decodeURIComponent` throws on a broken sequence such
  // as "%E0%", which becomes a 400 instead of an unexpected error.
  const tree = new CConfig();
  try {
    tree.fillFromIni(decodeURIComponent(header("x-supplements") ?? ""));
  } catch {
    throw new Refusal("err.websvo.invalid_header", "X-Supplements", 400);
  }
  const durationSeconds = tree.ReadDWord("", "Duration");
  // Without a positive duration the result is an empty object, so spreading it into a message's
  // arguments adds nothing.
  return durationSeconds > 0 ? { Supplements: { Duration: durationSeconds } } : {};
}

export default function createMessageRoutes(company: Company): Routes {
  const messageStore = messageStoreOf(company);
  addSampleMessages(messageStore, company);
  // Lives as long as these routes, and is shared by SendTxt and Create.
  const responsesByToken = new Map<string, CConfig>();
  /** Calls `createResponse` once for each token, and returns its result to repeated calls: clients repeat a call if the response got lost. */
  const runOncePerToken = ({ user, body }: ApiCall, createResponse: () => CConfig): CConfig => {
    const token = body.ReadString("", "Token");
    // Calls without a token can't be recognized as repeats, so each one runs.
    if (token === "") return createResponse();
    // The user id keeps equal tokens of two users apart. Through `Members`, Create runs again if
    // the same token comes with other members.
    const key = `${user.id} ${token} ${body.ReadString("", "Members")}`;
    // If `createResponse` throws, nothing is stored, and a repeated call with the same token tries
    // again. It must stay synchronous: no other request can then slip in between the lookup and
    // the storing.
    const response = responsesByToken.get(key) ?? createResponse();
    responsesByToken.set(key, response);
    return response;
  };

  /** Returns the id of the user whose conversations are read. Reading those of other users needs a permission. */
  const conversationOwnerIdOf = ({ user, body }: ApiCall): number => {
    // The mere presence of `AsUID` asks for the permission, even if it holds the user's own id.
    if (!body.IsValueExist("", "AsUID")) return user.id;
    if (!messageStore.mayAudit(user)) throw new Refusal("err.websvo.no_right", "", 403);
    return body.ReadDWord("", "AsUID");
  };
  const listConversations = (call: ApiCall): CConfig => {
    // With offset 20, limit 10 and 35 conversations, the page has those at indexes 20 to 29, and
    // `bMore` is true because 35 > 30. With exactly 30 it is false.
    const { nOffset, nLimit } = readColumns(requestColumns.conversations, call.body);
    const allConversations = messageStore.listConversations(conversationOwnerIdOf(call));
    return makeResponse(conversationPageColumns, {
      bMore: allConversations.length > nOffset + nLimit,
      rows: allConversations.slice(nOffset, nOffset + nLimit),
    });
  };
  const readGroup = ({ body }: ApiCall) => ({
    id: body.ReadQWord("", "GID"),
    members: parseIds(body.ReadString("", "Members")),
  });

  return {
    "POST /KVB/GEN/IM/GetConJs": listConversations,
    "POST /KVB/GEN/IM/GetHistoryConJs": listConversations,
    "POST /KVB/GEN/IM/IsConJExist": (call) => {
      const { stBuddy2 } = readColumns(requestColumns.existence, call.body);
      // Takes the end of the list as the newest message. Without messages the response has `Exist`
      // false and `Time` 0.
      const lastMessage = messageStore.listMessages(conversationOwnerIdOf(call), stBuddy2).at(-1);
      return makeTree({ Exist: lastMessage !== undefined, Time: BigInt(lastMessage?.stSent ?? 0) });
    },
    "POST /KVB/GEN/IM/GetMsgs": (call) => {
      const { stConJId, nLimit } = readColumns(requestColumns.messages, call.body);
      // Keeps the end of the list: a limit of 20 gives the last 20 messages, or all if there are
      // fewer. This route uses the caller's own id and ignores `AsUID`, since it also marks the
      // conversation as read.
      const messages = messageStore.listMessages(call.user.id, stConJId).slice(-nLimit);
      messageStore.markAsRead(call, stConJId);
      return makeResponse(messagePageColumns, {
        nDstUnread: messageStore.countUnreadByOther(call.user.id, stConJId),
        messages,
      });
    },
    "POST /KVB/GEN/IM/GetHistoryMsgs": (call) => {
      const { stConJId, nLimit, stLastMsg, stBefore } = readColumns(requestColumns.history, call.body);
      // Times are text, so they are compared as BigInt: as text, "9" would come after "10". A
      // message sent exactly at `stBefore` is left out.
      const isOlder = ({ stSent }: { stSent: string }) => stBefore === undefined || BigInt(stSent) < BigInt(stBefore);
      const matchingMessages = messageStore.listMessages(conversationOwnerIdOf(call), stConJId).filter(isOlder);
      const lastMessageIndex = matchingMessages.findIndex(({ stId }) => stId === stLastMsg);
      // An index of -1 means either that no `stLastMsg` was given, which is fine, or that it
      // wasn't found, which is refused. A message that `isOlder` filtered out counts as not found.
      if (stLastMsg !== undefined && lastMessageIndex < 0) throw new Refusal("err.im.no_message", stLastMsg, 404);
      // For a negative limit, which pages backwards. With the last message at index 50 and limit
      // -20, this is 30 to 49, without the message itself. At index 5 the start is clamped to 0,
      // giving 0 to 4; a negative start would count from the end of the list.
      const olderMessages = matchingMessages.slice(
        Math.max(0, lastMessageIndex + nLimit),
        Math.max(0, lastMessageIndex),
      );
      // Without a last message, a positive limit gives the newest messages. With one at index 50,
      // a limit of 20 gives 51 to 70.
      const messages =
        lastMessageIndex < 0
          ? matchingMessages.slice(-nLimit)
          : nLimit < 0
            ? olderMessages
            : matchingMessages.slice(lastMessageIndex + 1, lastMessageIndex + 1 + nLimit);
      return makeResponse(messagePageColumns, { nDstUnread: 0, messages });
    },
    "POST /KVB/GEN/IM/SendTxt": (call) =>
      runOncePerToken(call, () => {
        const { stConJId, stMsg } = readColumns(requestColumns.text, call.body);
        // Trimming serves only this check; the text is sent with its spaces.
        if (stMsg.trim() === "") throw new Refusal("err.im.empty", "", 400);
        const { stId, stSent } = messageStore.sendMessage(call, stConJId, { stBody: stMsg });
        return makeTree({ ID: stId, Time: BigInt(stSent) });
      }),
    "POST /KVB/GEN/IM/SendAtt": (call) => {
      const conversationId = call.query.get("to_id") ?? "";
      // The header and the membership are checked before `storeUpload` is called, so a bad request
      // fails before the upload is handled.
      const voiceSupplements = readVoiceSupplements(call);
      // throws if the user isn't in the conversation
      const conversationKey = messageStore.conversationKeyOf(call.user.id, conversationId);
      return storeUpload(
        call,
        (user) => messageStore.mayRead(user, conversationKey),
        ([ID, Name, Type], tree) => {
          // The message is sent in this callback because it needs the id, name and type of the
          // stored file.
          const messageArguments = { ID: BigInt(ID), Name, Type, ...voiceSupplements };
          const message = messageStore.sendMessage(call, conversationId, {
            stType: messageTypes.ATT,
            args: messageArguments,
          });
          // The response also carries the supplements and the time of the message just sent, so
          // the sender gets them without another request.
          tree.insertWithoutCopying("Supplements", message.cfgArgs.getSubkeyOrEmpty("Supplements"));
          tree.WriteQWord("", "Time", message.stSent);
        },
      );
    },
    "PUT /KVB/GEN/IM/Ack": (call) => {
      const conversationId = call.body.ReadQWord("", "ConJ");
      // Marks as read first, so the row from which `Time` is taken is made after that change.
      messageStore.markAsRead(call, conversationId);
      return makeTree({ Time: BigInt(messageStore.makeConversationRow(call.user.id, conversationId).stLast) });
    },
    "POST /KVB/GEN/IM/GetGroup": ({ user, body }) =>
      makeResponse(conversationColumns, messageStore.makeConversationRow(user.id, body.ReadQWord("", "GID"))),
    "POST /KVB/GEN/IM/Create": (call) =>
      runOncePerToken(call, () =>
        makeTree({ GID: BigInt(messageStore.createGroup(call, readGroup(call).members).id) }),
      ),
    "PUT /KVB/GEN/IM/AddMembers": (call) =>
      void messageStore.addMembers(call, readGroup(call).id, readGroup(call).members),
    "PUT /KVB/GEN/IM/RemoveMembers": (call) =>
      void messageStore.removeMembers(call, readGroup(call).id, readGroup(call).members),
    "PUT /KVB/GEN/IM/Rename": (call) =>
      void messageStore.renameGroup(call, readGroup(call).id, call.body.ReadString("", "Name")),
    "PUT /KVB/GEN/IM/ChangeLeader": (call) =>
      void messageStore.changeLeader(call, readGroup(call).id, call.body.ReadDWord("", "ID")),
  };
}
