/** Texts of messages, depending on their kind. */
import { moduleHooks } from "../app/hook-registry.ts";
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { getToday } from "../app/today.ts";
import { readColumns } from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { removeDirectionMarks } from "../core/text.ts";
import { userNameOrIdOf } from "../model/user-names.ts";
import { type CImMsg, isGroupId } from "./conversation.ts";
import { GroupAction, groupChangeColumns, messageTypes } from "./records.ts";

export type MessageKind = "text" | "picture" | "voice" | "file" | "line" | "system";

/**
 * A duration above 0 is what makes an MPEG audio attachment a voice message in `messageKindOf`.
 */
export const voiceSecondsOf = ({ cfgArgs }: CImMsg): number => cfgArgs.ReadDWord("Supplements", "Duration");
export const fileNameOf = ({ cfgArgs }: CImMsg): string => removeDirectionMarks(cfgArgs.ReadString("", "Name"));
export const fileTypeOf = ({ cfgArgs }: CImMsg): string => cfgArgs.ReadString("", "Type");

/**
 * The order matters: text and system messages are recognised by type alone, and any type other
 * than an attachment becomes a line, including types this module doesn't know. Only attachments
 * are then divided by their file type.
 */
export function messageKindOf(message: CImMsg): MessageKind {
  const { stType, bSendFailure } = message;
  if (stType === "" || stType === messageTypes.TXT) return "text";
  if (stType === messageTypes.TEMPSYS) return "system";
  if (stType !== messageTypes.ATT) return "line";
  // An image that failed to send falls through to "file", so it is shown by its name instead of as
  // a picture.
  if (!bSendFailure && fileTypeOf(message).startsWith("image/")) return "picture";
  return fileTypeOf(message).startsWith("audio/mpeg") && voiceSecondsOf(message) > 0 ? "voice" : "file";
}

/**
 * The placeholders in braces must match the names that `describeGroupChange` passes.
 */
const groupChangeTextKeys: Record<number, string> = {
  [GroupAction.created]: "im.New group created, Members: {Name}",
  [GroupAction.added]: "im.Member added: {Members}",
  [GroupAction.removed]: "im.Member removed: {Members}",
  [GroupAction.renamed]: "im.Rename the group: {GroupName}",
  [GroupAction.newLeader]: "im.Change leader to: {Leader}",
  [GroupAction.left]: "im.Has left the group",
};

function describeGroupChange({ cfgArgs }: CImMsg): string {
  const { nAction, stMembers, stName: GroupName, nLeader } = readColumns(groupChangeColumns, cfgArgs);
  const memberNames = models().GetInstantMessageMgr!().GetMembersName(stMembers);
  const textKey = groupChangeTextKeys[nAction];
  // The member names are passed twice because the texts use either {Name} or {Members}. An action
  // without a text gives an empty string.
  return textKey
    ? lpk(textKey, { Name: memberNames, Members: memberNames, GroupName, Leader: userNameOrIdOf(nLeader) })
    : "";
}

/** Returns a message as plain text, for the view and for "Copy". */
export function messageTextOf(message: CImMsg): string {
  const messageKind = messageKindOf(message);
  if (messageKind === "text" || messageKind === "system") return message.stBody;
  // Pictures, voice messages and files all end here and share one text.
  if (messageKind !== "line") return lpk("im.Sent a file '{FILENAME}'", { FILENAME: fileNameOf(message) });
  if (message.stType === messageTypes.GRP) return describeGroupChange(message);
  // Lines other than group changes get their text from the module hooks; without a result the text
  // is empty.
  return runSafely(() => moduleHooks.messageTextOf(message.stType, message.stId)) ?? "";
}

/** Returns a time without the day if it is today, and without the year if it is this year. */
export function formatMessageTime(time: string, currentDay = getToday()): string {
  const [day = "", clock = ""] = time.split(" ");
  // Cuts at the last colon, so "08:05:59" becomes "08:05".
  const clockWithoutSeconds = clock.slice(0, clock.lastIndexOf(":"));
  // A value without a space, such as "" or "0", has no clock part and gives an empty text.
  if (clock === "" || day === currentDay) return clockWithoutSeconds;
  // Relies on days written as year-month-day: in 2026, "2026-01-02" is shortened to "01-02", while
  // "2025-12-23" stays whole.
  return `${day.slice(0, 4) === currentDay.slice(0, 4) ? day.slice(5) : day} ${clockWithoutSeconds}`;
}

/** Returns true if "Read" or "Unread" shows beside a message: only for the user's own messages, and not in groups. */
const shouldShowReadFlag = (message: CImMsg, user: number): boolean =>
  message.nFrom === user && !message.bSendFailure && messageKindOf(message) !== "system" && !isGroupId(message.stTo);

export type ReadFlag = "im.Read" | "im.Unread";

/** @param unread number of the user's latest messages that the other side hasn't read */
export function computeReadFlags(messages: readonly CImMsg[], unread: number, user: number): Map<CImMsg, ReadFlag> {
  // Filtering comes first, because `unread` counts only messages that can show a flag; others
  // would shift the boundary.
  const ownMessages = messages.filter((message) => shouldShowReadFlag(message, user));
  // Expects the oldest message first. With 3 own messages and 1 unread, indexes 0 and 1 are below
  // 2 and read, and index 2 is unread. Messages without a flag are missing from the map.
  return new Map(
    ownMessages.map((message, index) => [message, index < ownMessages.length - unread ? "im.Read" : "im.Unread"]),
  );
}
