/** Emoji are stored in texts as "[##name]" and shown as pictures. */
import { clientFileUrl } from "../app/address.ts";
import { lpk } from "../app/lpk.ts";
import { loadClientFile } from "../app/page.ts";
import { escapeHtml, linkWebAddresses, markupToPlainText, ParseJson } from "../core/text.ts";

/** Finds an emoji. Its length is limited to keep the search fast in long texts. */
const emojiPattern = /\[##([^\]\r\n]{1,100})\]/;
const allEmojiPattern = new RegExp(emojiPattern, "g");

/** Returns the names of all emoji in the order of the emoji panel. */
export async function loadEmojiNames(): Promise<string[]> {
  const emojiFiles = ParseJson(await loadClientFile("/images/emoji/emoji.json")) as { icon: string }[];
  return emojiFiles.map(({ icon }) => icon.replace(/\.png$/, ""));
}

/** Returns an emoji's name for screen readers: for "A05-love" the sixth one in the language pack's text "im.emoji.A". */
export function emojiLabelOf(name: string): string {
  const [, group, place] = /^([A-D])(\d\d)-/.exec(name) ?? [];
  const emojiLabel = group && lpk(`im.emoji.${group}`).split(", ")[Number(place)];
  return emojiLabel || lpk("im.Emoji");
}

/** Returns the emoji's picture as HTML. Names come from other users, so they are escaped. */
export function makeEmojiMarkup(name: string): string {
  const fileName = `${encodeURIComponent(name)}.png`;
  const [src, big] = [clientFileUrl(`/images/emoji/${fileName}`), clientFileUrl(`/images/emoji/2x/${fileName}`)].map(
    escapeHtml,
  );
  const emojiCode = escapeHtml(`[##${name}]`);
  return `<img class="emoji" emoji="true" src="${src}" srcset="${big} 2x" alt="${emojiCode}" aria-label="${escapeHtml(emojiLabelOf(name))}" realsrc="${emojiCode}">`;
}

/** Replaces the emoji in a text that is already escaped. */
export const replaceEmojiCodesWithPictures = (text: string): string =>
  text.replace(allEmojiPattern, (_, name: string) => makeEmojiMarkup(markupToPlainText(name)));

const picturePattern = /<img\b(?:[^>"']|"[^"]*"|'[^']*')*>/gi;

export const replaceEmojiPicturesWithCodes = (markup: string): string =>
  markup.replace(picturePattern, (picture) => {
    const emojiName = /\srealsrc=["'][^"']*?\[##([^\]"']+)\]/i.exec(picture)?.[1];
    return emojiName === undefined ? picture : `[##${emojiName}]`;
  });

/** Longer texts are shown without emoji and links, so that they can't block the page. */
const [maxTextLength, maxEmoji] = [20_000, 500];

/** Returns HTML with emoji and links; everything else is escaped. */
export function makeMessageMarkup(text: string): string {
  const textAndEmojiParts = text.length > maxTextLength ? [] : text.split(emojiPattern);
  if (textAndEmojiParts.length === 0 || textAndEmojiParts.length > 2 * maxEmoji) return escapeHtml(text);
  return textAndEmojiParts
    .map((part, index) => (index % 2 === 1 ? makeEmojiMarkup(part) : linkWebAddresses(part)))
    .join("");
}

/** Browsers put pasted lines into blocks. An empty line is a block that contains a <br>. */
const lineBreakPattern = /<(?:div|p)\b[^>]*>(?:<br\s*\/?>)?|<br\s*\/?>/gi;

/** Converts the HTML of the input field to the text that is sent. */
export function toPlainText(markup: string): string {
  const text = markupToPlainText(replaceEmojiPicturesWithCodes(markup).replace(lineBreakPattern, "\n"));
  return text.replaceAll("\u00a0", " ").trim().replace(/\r?\n/g, "\r\n");
}
