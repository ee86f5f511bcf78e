/** Markup that would keep a phone busy for more than a moment: nobody writes it by hand, and as plain text it harms nobody. */

/** Elements that a browser takes about a second to clean and lay out. */
const mostElements = 40_000;
/** Estimated from the tags, always too high. */
const mostExpected = 200_000;

/** Left open at the end of a paragraph, these open anew in each one after it: a few thousand tags become millions of elements. */
const repeated = /^(a|b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u)$/i;

function mayBecome(markup: string): number {
  let [tags, open, mostOpen] = [0, 0, 1];
  for (const [, end, name = ""] of markup.matchAll(/<(\/?)([a-z]+)/gi)) {
    tags += 1;
    if (!repeated.test(name)) continue;
    open = Math.max(0, open + (end ? -1 : 1));
    mostOpen = Math.max(mostOpen, open);
  }
  return tags * mostOpen;
}

const withoutTags = (markup: string): string =>
  markup
    .replace(/<(?:br|\/(?:p|div|li|tr|h\d))\b[^<>]*>/gi, "\n")
    .replace(/<\/t[dh]\b[^<>]*>/gi, " ")
    .replace(/<[^<>]*>/g, "")
    .replaceAll("<", "&lt;");

/** `parse` gets the markup, or its text when that is too much. */
export function parseWithin(markup: string, parse: (markup: string) => HTMLElement): HTMLElement {
  const body = mayBecome(markup) > mostExpected ? null : parse(markup);
  if (body && body.getElementsByTagName("*").length <= mostElements) return body;
  return parse(`<pre>${withoutTags(markup)}</pre>`);
}
