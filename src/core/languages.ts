/** Returns the client's language for a locale of the server or the browser; "" means the browser's. */
export function clientLanguageOf(locale: string): "chs" | "en" {
  if (locale === "") return clientLanguageOf(globalThis.navigator?.language || "en");
  return /^(ch|zh)/i.test(locale) ? "chs" : "en";
}
