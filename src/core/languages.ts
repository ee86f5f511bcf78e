/** The language that comes nearest, of those in which the client speaks: a server may know more, and "" is none. */
export function nearestLocale(locale: string): "chs" | "en" {
  if (locale === "") return nearestLocale(globalThis.navigator?.language || "en");
  return /^(ch|zh)/i.test(locale) ? "chs" : "en";
}
