/** The one way for markup from elsewhere into the page: posts, notices, documents, the about page. */
import DOMPurify from "dompurify";
import { mediaUrl, place, serverUrl } from "../app/address.ts";
import "./block-server-calls.ts";
import { parseWithinLimits } from "./markup-limits.ts";

const options = { FORBID_TAGS: ["style", "form", "input", "button", "textarea", "select"], FORBID_ATTR: ["style"] };

export const sanitize = (markup: string): string => DOMPurify.sanitize(markup, options);

const atServer = (address: string): string => {
  const base = new URL(serverUrl("/"), location.href);
  const isFine = address.startsWith("/") && !place.serverBase;
  return isFine || !URL.canParse(address, base.href) ? address : new URL(address, base).href;
};

/** What the page loads by itself. */
const loadedFrom = (address: string): string => mediaUrl(atServer(address));

/** An address may hold commas, but not at its ends. */
const sourceSetEntry = /([^\s,](?:\S*[^\s,])?)(\s+[^\s,]+)?\s*(?:,|$)/g;
/** The time that this takes grows much faster than the list. */
const longestSourceSet = 1000;

function sourceSetAtServer(list: string): string {
  if (list.length > longestSourceSet) return "";
  return [...list.matchAll(sourceSetEntry)].map(([, address = "", size = ""]) => loadedFrom(address) + size).join(", ");
}

/** Pictures, and links such as those to attachments, come from the server too. */
function fromServer(body: HTMLElement): HTMLElement {
  for (const element of body.querySelectorAll("[src]"))
    element.setAttribute("src", loadedFrom(element.getAttribute("src")!));
  for (const element of body.querySelectorAll("[srcset]")) {
    element.setAttribute("srcset", sourceSetAtServer(element.getAttribute("srcset")!));
  }
  for (const link of body.querySelectorAll('a[href^="/"]'))
    link.setAttribute("href", atServer(link.getAttribute("href")!));
  return body;
}

/** Markup of the server's own pages. */
export const serverMarkup = (markup: string): string =>
  sanitize(fromServer(new DOMParser().parseFromString(markup, "text/html").body).innerHTML);

/** What text editors write for the look of a text; nothing that takes it out of its place or loads anything. */
const textStyle =
  /^(color|background-color|font|text|line-height|vertical-align|width|height|border|padding|margin|list-style)/;

function lookOf(style: CSSStyleDeclaration): string {
  const values = [...style].filter((name) => textStyle.test(name)).map((name) => [name, style.getPropertyValue(name)]);
  return values.flatMap(([name, value]) => (value?.includes("url(") ? [] : `${name}: ${value}`)).join("; ");
}

/** What DOMPurify puts before the ids and names of a document. */
const ownNames = "user-content-";

/** Older documents have addresses in other encodings, or a plain "%". */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The place in a document that a link within it ("#name") leads to. */
export function placeIn(document: Element, address: string): Element | null {
  const name = CSS.escape(ownNames + decoded(address.slice(1)));
  return document.querySelector(`[id="${name}"], [name="${name}"]`);
}

/** Notices and documents, with the look that their authors gave them; the client's own classes and ids are not theirs to use. */
export function documentMarkup(markup: string): string {
  const body = fromServer(parseWithinLimits(markup));
  for (const element of body.querySelectorAll<HTMLElement>("[style]")) {
    element.style.cssText = lookOf(element.style);
  }
  // it is the reader who begins to play
  for (const player of body.querySelectorAll("audio, video")) player.setAttribute("controls", "");
  for (const picture of body.querySelectorAll("[usemap]")) {
    picture.setAttribute("usemap", picture.getAttribute("usemap")!.replace("#", `#${ownNames}`));
  }
  const { FORBID_TAGS } = options;
  return DOMPurify.sanitize(body.innerHTML, {
    FORBID_TAGS,
    FORBID_ATTR: ["class", "popover", "autoplay"],
    SANITIZE_NAMED_PROPS: true,
  });
}
