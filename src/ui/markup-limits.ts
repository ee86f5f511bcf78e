/** Shows markup as plain text if it is so large that it would block the page for seconds. */

/** Browsers need 1 to 2 seconds to sanitize and render this many elements. Enough for a table of 1,000 rows. */
const maxElements = 40_000;
const maxNestingDepth = 100;
const tagsPerPiece = 100;

/** Splits markup before tags only, because parsing is slow if plain text comes in many pieces. */
function* splitIntoPieces(markup: string): Generator<string> {
  const partsSplitAtTags = markup.split("<");
  for (let firstIndex = 0; firstIndex < partsSplitAtTags.length; firstIndex += tagsPerPiece) {
    yield (firstIndex > 0 ? "<" : "") + partsSplitAtTags.slice(firstIndex, firstIndex + tagsPerPiece).join("<");
  }
}

function lastBranchDepthOf(body: Element): number {
  let nestingDepth = 0;
  for (let element: Element | null = body; element; element = element.lastElementChild) nestingDepth += 1;
  return nestingDepth;
}

/**
 * Parses piece by piece and returns null as soon as there are too many elements. The parser repeats unclosed tags in each
 * following paragraph, so a few thousand tags can become millions of elements. The document runs no scripts and loads
 * nothing.
 */
function parseMarkupInPieces(markup: string): HTMLElement | null {
  const parsedDocument = document.implementation.createHTMLDocument("");
  const elements = parsedDocument.getElementsByTagName("*");
  parsedDocument.open();
  let parsedLength = 0;
  for (const piece of splitIntoPieces(markup)) {
    parsedDocument.write(piece);
    parsedLength += piece.length;
    const elementLimit = Math.min(maxElements, parsedLength + tagsPerPiece);
    if (
      elements.length > elementLimit ||
      (parsedDocument.body && lastBranchDepthOf(parsedDocument.body) > maxNestingDepth)
    )
      return null;
  }
  parsedDocument.close();
  return parsedDocument.body;
}

const removeTags = (markup: string): string =>
  markup
    .replace(/<(?:br|\/(?:p|div|li|tr|h\d))\b[^<>]*>/gi, "\n")
    .replace(/<\/t[dh]\b[^<>]*>/gi, " ")
    .replace(/<[^<>]*>/g, "")
    .replaceAll("<", "&lt;");

export const parseMarkupWithinLimits = (markup: string): HTMLElement =>
  parseMarkupInPieces(markup) ?? new DOMParser().parseFromString(`<pre>${removeTags(markup)}</pre>`, "text/html").body;
