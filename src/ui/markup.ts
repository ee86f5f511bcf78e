/** Sanitizes HTML that people have written: posts, notices, documents, the about page. It must always pass through here. */
import DOMPurify from "dompurify";
import { environment, mediaUrl, serverUrl } from "../app/address.ts";
import "./block-server-calls.ts";
import { parseMarkupWithinLimits } from "./markup-limits.ts";

const sanitizeOptions = {
  FORBID_TAGS: ["style", "form", "input", "button", "textarea", "select"],
  FORBID_ATTR: ["style"],
};

export const sanitize = (markup: string): string => DOMPurify.sanitize(markup, sanitizeOptions);

const toServerUrl = (address: string): string => {
  const serverBaseUrl = new URL(serverUrl("/"), location.href);
  const isAlreadyComplete = address.startsWith("/") && !environment.serverBaseUrl;
  return isAlreadyComplete || !URL.canParse(address, serverBaseUrl.href)
    ? address
    : new URL(address, serverBaseUrl).href;
};

/** The address from which the page loads a picture or other media. */
const mediaUrlOf = (address: string): string => mediaUrl(toServerUrl(address));

/** One entry of `srcset`: an address and its size. Addresses can contain commas, but not at the beginning or end. */
const sourceSetEntryPattern = /([^\s,](?:\S*[^\s,])?)(\s+[^\s,]+)?\s*(?:,|$)/g;
/** The regular expression takes too long for longer lists: its time grows faster than their length. */
const maxSourceSetLength = 1000;

function addServerUrlToSrcset(list: string): string {
  if (list.length > maxSourceSetLength) return "";
  return [...list.matchAll(sourceSetEntryPattern)]
    .map(([, address = "", size = ""]) => mediaUrlOf(address) + size)
    .join(", ");
}

/** Adds the server's address to pictures and links, because the phone app's pages don't come from the server. */
function addServerAddresses(body: HTMLElement): HTMLElement {
  for (const element of body.querySelectorAll("[src]"))
    element.setAttribute("src", mediaUrlOf(element.getAttribute("src")!));
  for (const element of body.querySelectorAll("[srcset]")) {
    element.setAttribute("srcset", addServerUrlToSrcset(element.getAttribute("srcset")!));
  }
  for (const link of body.querySelectorAll('a[href^="/"]'))
    link.setAttribute("href", toServerUrl(link.getAttribute("href")!));
  return body;
}

export const sanitizeServerPage = (markup: string): string =>
  sanitize(addServerAddresses(new DOMParser().parseFromString(markup, "text/html").body).innerHTML);

/** Styles that rich text editors write. Excludes those that move an element out of its document. */
const textStylePattern =
  /^(color|background-color|font|text|line-height|vertical-align|width|height|border|padding|margin|list-style)/;

function textStylesOf(style: CSSStyleDeclaration): string {
  const styleValues = [...style]
    .filter((name) => textStylePattern.test(name))
    .map((name) => [name, style.getPropertyValue(name)]);
  return styleValues.flatMap(([name, value]) => (value?.includes("url(") ? [] : `${name}: ${value}`)).join("; ");
}

/** DOMPurify adds this to the ids and names in a document. */
const idPrefix = "user-content-";

/** Decodes a text. Returns it unchanged if that fails, because old documents use other encodings or a plain "%". */
function decodeUriIfPossible(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Finds the element that a link such as "#name" refers to. */
export function findAnchor(document: Element, address: string): Element | null {
  const escapedName = CSS.escape(idPrefix + decodeUriIfPossible(address.slice(1)));
  return document.querySelector(`[id="${escapedName}"], [name="${escapedName}"]`);
}

/** Sanitizes a notice or document. Keeps its text styles, but no classes and ids that the client uses itself. */
export function sanitizeDocument(markup: string): string {
  const body = addServerAddresses(parseMarkupWithinLimits(markup));
  for (const element of body.querySelectorAll<HTMLElement>("[style]")) {
    element.style.cssText = textStylesOf(element.style);
  }
  // the reader needs the controls, because autoplay is removed
  for (const mediaElement of body.querySelectorAll("audio, video")) mediaElement.setAttribute("controls", "");
  for (const picture of body.querySelectorAll("[usemap]")) {
    picture.setAttribute("usemap", picture.getAttribute("usemap")!.replace("#", `#${idPrefix}`));
  }
  const { FORBID_TAGS } = sanitizeOptions;
  return DOMPurify.sanitize(body.innerHTML, {
    FORBID_TAGS,
    FORBID_ATTR: ["class", "popover", "autoplay"],
    SANITIZE_NAMED_PROPS: true,
  });
}
