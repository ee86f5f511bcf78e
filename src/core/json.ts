const escapeControlCharacter = (character: string): string =>
  `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`;

/**
 * Like `JSON.parse`, but accepts raw line breaks and tabs in strings, which language packs and config trees contain.
 */
export function parseJsonText(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    const stringPattern = /"(?:[^"\\]|\\[\s\S])*"/g;
    return JSON.parse(
      text.replace(stringPattern, (string) => string.replace(/[\u0000-\u001f]/g, escapeControlCharacter)),
    );
  }
}
