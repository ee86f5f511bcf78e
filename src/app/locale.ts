/** The page's language, by the server's name for it: "chs", "en"… */
import { clientLanguageOf } from "../core/languages.ts";

let locale = "chs";
export const GetLocale = (): string => locale;
export const SetLocale = (newLocale: string): void => {
  locale = newLocale || clientLanguageOf("");
};
/** The language's standard name, for the page's `lang` attribute. Screen readers use it. */
export const getLanguageTag = (): string => (locale === "chs" ? "zh-CN" : locale);
