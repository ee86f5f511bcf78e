import { parseJsonText } from "./json.ts";

/** True for texts, lists and objects without content. 0 and false aren't empty. */
export function IsEmpty(value: unknown, ignored: Record<string, unknown> = {}): boolean {
  if (value === undefined || value === null || value === "") return true;
  if (Array.isArray(value)) return value.length === 0;
  if (typeof value !== "object") return false;
  return !Object.entries(value).some(([key, member]) => !(key in ignored) && member && SafeToStr(member) !== "");
}

export function SafeToStr(value: unknown): string {
  try {
    return value === undefined || value === null ? "" : String(value);
  } catch {
    return "";
  }
}

/** Returns "Wei Wang [10023]", or the name alone without a number. */
export const withNumber = (name: string, number: string): string => (number ? `${name} [${number}]` : name);

/**
 * Replaces each run of white space by one space. Needed to compare texts: phone keyboards add spaces behind words, and
 * the server doesn't store all of them.
 */
export const normalizeSpaces = (text: string): string => text.replace(/\s+/g, " ").trim();

export const truncateText = (text: string, length: number): string =>
  !text || !length ? "" : text.length > length ? `${text.slice(0, length)}...` : text;

const entitiesByCharacter: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  " ": "&nbsp;",
  "'": "&#39;",
  '"': "&quot;",
};
const charactersByEntity = Object.fromEntries(
  Object.entries(entitiesByCharacter).map(([character, entity]) => [entity, character]),
);

/** Removes characters that change the writing direction: "bill\u202efdp.exe" would be shown as "billexe.pdf". */
export const removeDirectionMarks = (name: string): string => name.replace(/[\u202a-\u202e\u2066-\u2069]/g, "");

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>'"]/g, (character) => entitiesByCharacter[character]!);

const charactersByEntityName: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
  nbsp: "\u00a0",
};

function decodeEntity(whole: string, name: string): string {
  if (name[0] !== "#") return charactersByEntityName[name] ?? whole;
  const characterCode = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number.parseInt(name.slice(1), 10);
  return characterCode <= 0x10ffff ? String.fromCodePoint(characterCode) : whole;
}

/** Removes tags and decodes each entity once: "&amp;lt;" becomes "&lt;". */
export function markupToPlainText(text?: string | null, { bUseRegExp = false } = {}): string {
  if (!text) return "";
  if (bUseRegExp) return text.replace(/&(?:amp|lt|gt|nbsp|#39|quot);/g, (entity) => charactersByEntity[entity]!);
  const tagsEnd = text.lastIndexOf(">") + 1;
  const textWithoutTags = text.slice(0, tagsEnd).replace(/<!--[\s\S]*?-->|<\/?[a-z][^>]*>/gi, "") + text.slice(tagsEnd);
  return textWithoutTags.replace(/&(#x[\da-f]+|#\d+|[a-z]+);/gi, decodeEntity);
}

export const colourText = (value?: string | number | null, colour = "#7F7F7F"): string =>
  value ? `<span style="color:${escapeHtml(colour)}">${escapeHtml(String(value))}</span>` : "";

export function addTooltip(text: string): string {
  const escapedText = escapeHtml(text);
  return `<span data-qtip="${escapeHtml(escapedText.replaceAll("\n", "<br/>"))}">${escapedText}</span>`;
}

/**
 * Matches all words. The group is set only for web addresses, which contain a dot. Without the plain words, the search
 * would begin again at each of their letters, and be slow for long ones.
 */
const wordOrAddressPattern =
  /(?:https?:\/\/)?(?:(?!https?:\/\/)[\w-])+((?:\.[\w-]+)+(?:[\w\-.,@?^=%&:/~+#]*[\w\-@?^=%&/~+#])?)?/g;

/** Returns markup with links for web addresses. `toMarkup` converts all texts; without it they are escaped. */
export function linkWebAddresses(text?: string | null, toMarkup = escapeHtml): string {
  if (!text) return "";
  let markupWithLinks = "";
  let previousMatchEnd = 0;
  for (const addressMatch of text.matchAll(wordOrAddressPattern)) {
    const [address, behindDot] = addressMatch;
    if (behindDot === undefined) continue;
    const url = /^https?:\/\//.test(address) ? address : `http://${address}`;
    markupWithLinks += toMarkup(text.slice(previousMatchEnd, addressMatch.index));
    markupWithLinks += `<a target="_blank" rel="noopener" class="replace-url-findhelp" href="${toMarkup(url)}">${toMarkup(address)}</a>`;
    previousMatchEnd = addressMatch.index + address.length;
  }
  return markupWithLinks + toMarkup(text.slice(previousMatchEnd));
}

/**
 * Parses a language pack or another data file: JSON, which may have a byte-order mark and be enclosed in round
 * brackets.
 */
export function ParseJson(text: string): unknown {
  if (text === "") return {};
  const jsonText = text.replace(/^\ufeff/, "").trim();
  return parseJsonText(jsonText.startsWith("(") && jsonText.endsWith(")") ? jsonText.slice(1, -1) : jsonText);
}

/** Returns a new token for one tap or one chosen file. If the server gets a token twice, it does the work only once. */
export const makeToken = (): string => `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`;
