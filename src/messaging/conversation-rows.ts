/** Rows of conversations as HTML for third-party pages. */
import { lpk } from "../app/lpk.ts";
import { escapeHtml } from "../core/text.ts";
import { avatarOf } from "../ui/avatar.ts";
import type { CConJ } from "./conversation.ts";

/**
 * The order is part of the contract: `GetConJListUserPortraitHtml` reads the portrait at index 4.
 */
export type ConversationListRow = [id: string, unread: number, time: string, name: string, portrait: string];

/** Returns the ids of the users whose portraits represent a conversation. */
export const portraitUserIdsOf = ({ isGroup, stId, gnMembers }: CConJ): number[] =>
  isGroup ? gnMembers.slice(0, 4) : [Number(stId)];

export const lastContactTextOf = ({ stTime: lastContactTime }: CConJ): string =>
  lastContactTime === "" ? "" : lpk("Last contact at: {TIME}", { TIME: lastContactTime });

/**
 * Falls back to the letter when there is no image address. Both are escaped because the result is
 * inserted as HTML.
 */
function makePortraitMarkup(userId: number): string {
  const { src, colour, letter } = avatarOf(userId);
  const portraitContent = src ? `<img src="${escapeHtml(src)}" alt="">` : escapeHtml(letter);
  return `<span class="portrait" style="background:${colour}">${portraitContent}</span>`;
}

/**
 * The portrait joins one span per user without a separator: a group of six members gives four
 * spans, and a group whose members aren't loaded gives an empty string. `names` needs just one
 * method, so the store can pass itself.
 */
export const makeListRow = (
  conversation: CConJ,
  names: { GetConJName(conversation: CConJ): string },
): ConversationListRow => [
  conversation.stId,
  conversation.nUnread,
  lastContactTextOf(conversation),
  names.GetConJName(conversation),
  portraitUserIdsOf(conversation).map(makePortraitMarkup).join(""),
];
