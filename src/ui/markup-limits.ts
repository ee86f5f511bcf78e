/** Markup that would keep a phone busy for more than a moment: nobody writes it by hand, and as plain text it harms nobody. */

/** A browser takes a second or two to clean and lay out so many; a table of a thousand lines still has its columns. */
const mostElements = 40_000;
const deepest = 100;
const tagsAtOnce = 100;

/** Each begins with a tag: plain text in many pieces takes long. */
function* piecesOf(markup: string): Generator<string> {
  const tags = markup.split("<");
  for (let first = 0; first < tags.length; first += tagsAtOnce) {
    yield (first > 0 ? "<" : "") + tags.slice(first, first + tagsAtOnce).join("<");
  }
}

function depthOf(body: Element): number {
  let depth = 0;
  for (let element: Element | null = body; element; element = element.lastElementChild) depth += 1;
  return depth;
}

/**
 * Tags that are left open at the end of a paragraph open anew in each one after it: a few thousand become millions of
 * elements. So the parser gets them bit by bit, in a document that runs and loads nothing.
 */
function parseInPieces(markup: string): HTMLElement | null {
  const page = document.implementation.createHTMLDocument("");
  const elements = page.getElementsByTagName("*");
  page.open();
  let written = 0;
  for (const piece of piecesOf(markup)) {
    page.write(piece);
    written += piece.length;
    const most = Math.min(mostElements, written + tagsAtOnce);
    if (elements.length > most || (page.body && depthOf(page.body) > deepest)) return null;
  }
  page.close();
  return page.body;
}

const withoutTags = (markup: string): string =>
  markup
    .replace(/<(?:br|\/(?:p|div|li|tr|h\d))\b[^<>]*>/gi, "\n")
    .replace(/<\/t[dh]\b[^<>]*>/gi, " ")
    .replace(/<[^<>]*>/g, "")
    .replaceAll("<", "&lt;");

export const parseWithinLimits = (markup: string): HTMLElement =>
  parseInPieces(markup) ?? new DOMParser().parseFromString(`<pre>${withoutTags(markup)}</pre>`, "text/html").body;
