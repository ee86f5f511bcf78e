/** Returns the client's language for a locale of the server or the browser; "" means the browser's. */
export function nearestLocale(locale: string): "chs" | "en" {
  if (locale === "") return nearestLocale(globalThis.navigator?.language || "en");
  return /^(ch|zh)/i.test(locale) ? "chs" : "en";
}
