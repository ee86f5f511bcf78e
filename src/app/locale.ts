/** The language of the page, as the server names it. */
import { nearestLocale } from "../core/languages.ts";

let locale = "chs";
export const GetLocale = (): string => locale;
export const SetLocale = (next: string): void => {
  locale = next || nearestLocale("");
};
/** By its usual name: readers of screens pronounce a page by it. */
export const pageLanguage = (): string => (locale === "chs" ? "zh-CN" : locale);
