/** Sanitizes HTML that people have written: posts, notices, documents, the about page. It must always pass through here. */
import DOMPurify from "dompurify";
import "./block-server-calls.ts";
import { adaptStylesToPhones } from "./document-styles.ts";
import { parseMarkupWithinLimits } from "./markup-limits.ts";
import { completeAddresses } from "./server-addresses.ts";

const forbiddenTags = ["style", "form", "input", "button", "textarea", "select"];

export const sanitize = (markup: string): string =>
  DOMPurify.sanitize(markup, { FORBID_TAGS: forbiddenTags, FORBID_ATTR: ["style"] });

/**
 * Marks cells with long texts, which need some room: browsers break Chinese text after each character, so columns would be as
 * narrow as one character. Short texts stay in one line. Letters and digits count half, because they are half as wide.
 */
function markLongCell(cell: Element): void {
  const text = cell.textContent.trim();
  // these columns are narrower, so that all four fit a phone
  const isOneOfFour = cell.parentElement?.children.length === 4;
  const shortTextPattern = isOneOfFour ? /^([ -~]{2}|.){0,4}[ -~]?$/s : /^([ -~]{2}|.){0,5}[ -~]?$/s;
  if (!shortTextPattern.test(text) || cell.querySelectorAll("img").length > 1) {
    cell.classList.add(isOneOfFour ? "long-cell-of-four" : "long-cell");
  }
  // such as the address of a page
  if (/[!-~]{25}/.test(text)) cell.classList.add("with-long-word");
}

if (DOMPurify.isSupported) {
  DOMPurify.addHook("afterSanitizeAttributes", (element) => {
    if (/^T[DH]$/.test(element.tagName)) markLongCell(element);
  });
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
  const body = parseMarkupWithinLimits(markup);
  completeAddresses(body);
  adaptStylesToPhones(body);
  // the reader needs the controls, because autoplay is removed
  for (const mediaElement of body.querySelectorAll("audio, video")) mediaElement.setAttribute("controls", "");
  for (const picture of body.querySelectorAll("[usemap]")) {
    picture.setAttribute("usemap", picture.getAttribute("usemap")!.replace("#", `#${idPrefix}`));
  }
  return DOMPurify.sanitize(body, {
    FORBID_TAGS: forbiddenTags,
    FORBID_ATTR: ["class", "popover", "autoplay"],
    SANITIZE_NAMED_PROPS: true,
  });
}
