/** An emoji travels inside a text as "[##name]" and shows as the picture of that name. */
import { fileUrl } from "../app/address.ts";
import { lpk } from "../app/lpk.ts";
import { loadFile } from "../app/page.ts";
import { escapeHtml, HtmlDecode, ParseJson, ReplaceStrToURL } from "../core/text.ts";

/** No picture has a longer name: a search for its end never goes far. */
const code = /\[##([^\]\r\n]{1,100})\]/;
const allCodes = new RegExp(code, "g");

/** The names of all emoji, in the order in which people choose from them. */
export async function loadEmoji(): Promise<string[]> {
  const list = ParseJson(await loadFile("/images/emoji/emoji.json")) as { icon: string }[];
  return list.map(({ icon }) => icon.replace(/\.png$/, ""));
}

/** As it is spoken. The names count on within their group: "A05-love" is the sixth of the first. */
export function emojiText(name: string): string {
  const [, group, place] = /^([A-D])(\d\d)-/.exec(name) ?? [];
  const known = group && lpk(`im.emoji.${group}`).split(", ")[Number(place)];
  return known || lpk("im.Emoji");
}

/** The name may come from anybody: it is one part of the address, and never markup. */
export function emojiMarkup(name: string): string {
  const file = `${encodeURIComponent(name)}.png`;
  const [src, big] = [fileUrl(`/images/emoji/${file}`), fileUrl(`/images/emoji/2x/${file}`)].map(escapeHtml);
  const text = escapeHtml(`[##${name}]`);
  return `<img class="emoji" emoji="true" src="${src}" srcset="${big} 2x" alt="${text}" aria-label="${escapeHtml(emojiText(name))}" realsrc="${text}">`;
}

/** For texts that have been escaped. */
export const IMsgReplaceEmj = (text: string): string =>
  text.replace(allCodes, (_, name: string) => emojiMarkup(HtmlDecode(name)));

const pictures = /<img\b(?:[^>"']|"[^"]*"|'[^']*')*>/gi;

export const IMsgReplaceImgToEmj = (markup: string): string =>
  markup.replace(pictures, (picture) => {
    const name = /\srealsrc=["'][^"']*?\[##([^\]"']+)\]/i.exec(picture)?.[1];
    return name === undefined ? picture : `[##${name}]`;
  });

/** Who sends more than anybody writes or reads gets it shown as plain text. */
const [longestText, mostEmoji] = [20_000, 500];

/** A text with its emoji and links; everything else stands as it was written. */
export function textMarkup(text: string): string {
  const parts = text.length > longestText ? [] : text.split(code);
  if (parts.length === 0 || parts.length > 2 * mostEmoji) return escapeHtml(text);
  return parts.map((part, index) => (index % 2 === 1 ? emojiMarkup(part) : ReplaceStrToURL(part))).join("");
}

/** Keyboards that insert several lines at once put each into a block of its own; an empty one holds a break. */
const lineBreak = /<(?:div|p)\b[^>]*>(?:<br\s*\/?>)?|<br\s*\/?>/gi;

/** What stands in the field, as it is sent. */
export function typedText(markup: string): string {
  const text = HtmlDecode(IMsgReplaceImgToEmj(markup).replace(lineBreak, "\n"));
  return text.replaceAll("\u00a0", " ").trim().replace(/\r?\n/g, "\r\n");
}
