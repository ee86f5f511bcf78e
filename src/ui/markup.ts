/** Sanitizes HTML that people have written: posts, notices, documents, the about page. It must always pass through here. */
import DOMPurify from "dompurify";
import "./block-server-calls.ts";
import { adaptStylesToPhones } from "./document-styles.ts";
import { parseMarkupWithinLimits } from "./markup-limits.ts";
import { completeAddresses } from "./server-addresses.ts";

const forbiddenTags = ["style", "form", "input", "button", "textarea", "select"];

export const sanitize = (markup: string): string =>
  DOMPurify.sanitize(markup, { FORBID_TAGS: forbiddenTags, FORBID_ATTR: ["style"] });

// Browsers break Chinese text after each character, so the columns of a wide table would be as narrow as one character.
if (DOMPurify.isSupported) {
  DOMPurify.addHook("afterSanitizeAttributes", (element) => {
    const isCell = /^T[DH]$/.test(element.tagName);
    if (isCell && element.textContent.trim().length > 5) element.classList.add("long-cell");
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
  return DOMPurify.sanitize(body.innerHTML, {
    FORBID_TAGS: forbiddenTags,
    FORBID_ATTR: ["class", "popover", "autoplay"],
    SANITIZE_NAMED_PROPS: true,
  });
}
