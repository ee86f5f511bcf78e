/**
 * Paths of the client's own files outside `mobile/assets/`. While people use a page, the server may get a new build. A page
 * runs only scripts of its own build and shows only its texts, because their names contain the build's id.
 */
import { clientLanguageOf } from "../core/languages.ts";

/** What the build writes into each page. */
export interface BuildInfo {
  /** Hash of all files outside `mobile/`. */
  id: string;
  /** The modules of this build, with the request that each needs at start-up. Only on the main page. */
  modules?: Record<string, string>;
  /** Path of the script of the requests view. Only on the main page. */
  requestsScript?: string;
}

/**
 * This is a data block and not part of the inline script: for a second after an update, the web server may still send the
 * policy of the build before, which refuses inline scripts of the new one.
 */
export const buildInfo: Partial<BuildInfo> = JSON.parse(
  globalThis.document?.getElementById("buildInfo")?.textContent ?? "{}",
);

/** "/lpk/en/main.json" becomes "/lpk/en/main-1a2b3c4d.json". The build names the files in the same way. */
export const withBuildId = (path: string, id = buildInfo.id): string => path.replace(/\.\w+$/, `-${id}$&`);

/** Adds the build's id as `ver`. Web servers let browsers cache addresses with `ver` for a year. */
export const makeCacheableUrl = (path: string): string => `${path}?ver=${buildInfo.id}`;

/** True for the languages of the build. A company may have added others to its server. */
export const isClientLanguage = (locale: string): boolean => clientLanguageOf(locale) === locale;

/** Path of the language pack of a page. */
export function makeLanguagePackPath(page: "login" | "main", locale: string): string {
  const path = `/lpk/${locale}/${page}.json`;
  return makeCacheableUrl(isClientLanguage(locale) ? withBuildId(path) : path);
}
