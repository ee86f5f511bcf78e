const escapeRegExp = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");

function toRegExpSource(wildcardPattern: string): string {
  return wildcardPattern.replace(/\\([\s\S])|[\s\S]/g, (part, escapedCharacter: string | undefined) => {
    if (escapedCharacter !== undefined) return escapeRegExp(/[?*\\]/.test(escapedCharacter) ? escapedCharacter : part);
    if (part === "?") return ".";
    if (part === "*") return ".*";
    return part === "\\" ? "" : escapeRegExp(part);
  });
}

/**
 * Returns a test for texts. The pattern is a text with the wildcards ? and *, or "/" followed by a regular expression.
 */
export function makePatternTest(searchPattern: string, bIgnoreCase = true): (text: string) => boolean {
  if (searchPattern === "") return () => true;
  const regExpSource = searchPattern.startsWith("/") ? searchPattern.slice(1) : toRegExpSource(searchPattern);
  const expression = new RegExp(regExpSource, bIgnoreCase ? "i" : "");
  return (text) => expression.test(text);
}

/**
 * Compiles a rule that a user types. An invalid regular expression is searched for as plain text. U+2006 is removed:
 * iPhones insert it between syllables while the user types with an IME.
 */
export function makeSearchTest(typedPattern: string): (candidate: string) => boolean {
  const trimmedPattern = typedPattern.replaceAll("\u2006", "").trim();
  try {
    return makePatternTest(trimmedPattern);
  } catch {
    const lowerCasePattern = trimmedPattern.toLowerCase();
    return (candidate) => candidate.toLowerCase().includes(lowerCasePattern);
  }
}

let sortKeyOf: (text: string) => string = (text) => text;

/**
 * Sets how texts are sorted. The map gives characters a text to sort by, such as Pinyin. An empty map only ignores case.
 */
export function ResetCharcodeMap(sortTextByCharacter?: Record<string, string> | null): void {
  if (!sortTextByCharacter) sortKeyOf = (text) => text;
  else if (Object.keys(sortTextByCharacter).length === 0) sortKeyOf = (text) => text.toLowerCase();
  else {
    sortKeyOf = (text) =>
      Array.from(text.toLowerCase(), (character) =>
        Object.hasOwn(sortTextByCharacter, character) ? `\u00ff${sortTextByCharacter[character]}` : character,
      ).join("");
  }
}

const collator = new Intl.Collator();
export const LocaleCompare = (a: string, b: string): number => collator.compare(sortKeyOf(a), sortKeyOf(b));

export function SortTable(rows: unknown[][], columns?: readonly { col: number; desc?: boolean }[]): boolean {
  if (rows.length === 0) return true;
  if (!columns || columns.length === 0) return false;
  const compareCells = (a: unknown, b: unknown): number => {
    if (typeof a === "string") return LocaleCompare(a, String(b));
    return (a as number) < (b as number) ? -1 : (a as number) > (b as number) ? 1 : 0;
  };
  rows.sort((a, b) => {
    for (const { col, desc } of columns) {
      const order = compareCells(a[col], b[col]);
      if (order !== 0) return desc ? -order : order;
    }
    return 0;
  });
  return true;
}
