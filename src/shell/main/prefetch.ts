/** Inline script of the main page. Requests data, texts and modules while the page's own script loads. */

import { buildInfo, makeLanguagePackPath } from "../../app/build-files.ts";
import { fetchClientFile } from "../../app/network.ts";
import { isValidFileReply, type Reply } from "../../app/reply.ts";
import { writeLocalStorage } from "../../app/web-storage.ts";
import { clientLanguageOf } from "../../core/languages.ts";
import { makeModuleBatchUrl } from "../boot/batch-url.ts";
import { prefetch, readIniValue } from "../boot/prefetch.ts";

const { modules: builtModules = {}, requestsScript = "" } = buildInfo;

/** Loads the script of the requests view, which most people open first. */
async function prefetchRequestsScript(): Promise<void> {
  const { href } = new URL(requestsScript, location.href);
  const reply = await fetchClientFile(href);
  const link = Object.assign(document.createElement("link"), { rel: "modulepreload", crossOrigin: "", href });
  // only after a successful fetch: browsers remember a module that failed to load
  if (isValidFileReply(reply)) document.head.append(link);
}

const [listsPath, titlePath] = ["/KVB/LCore/BatchRetriveList", "/KVB/CLI/GetTitle"] as const;
const requestedReplies: Record<string, Promise<Reply>> = {};
const prefetchOnce = (locale: string, path: string) => (requestedReplies[locale + path] ??= prefetch(path, locale));

/** Names of the installed modules that were built with the client, in the server's order. */
function readModuleNames(userInfoText: string): string[] {
  const moduleNameMatches = [...userInfoText.matchAll(/^\[Modules\\(\d+)\]\s+Name:STRING=(.*?)\s*$/gm)];
  return moduleNameMatches
    .sort(([, a], [, b]) => Number(a) - Number(b))
    .map(([, , name = ""]) => name)
    .filter((name) => name in builtModules);
}

if (localStorage.getItem("bIsNative") !== "true") {
  prefetch("/KVB/CLI/GetAppVersion");
  const userInfoReply = prefetch("/KVB/LCore/Self/Get");
  const settingsReply = prefetch("/KVB/LCore/Settings/Get");
  // Language and modules are most likely the same as on the last visit, so request their data without waiting for the
  // responses above. On a first visit, only the lists are requested, because the scripts need the connection.
  const likelyLocale = localStorage.getItem("locale") ?? clientLanguageOf(navigator.language);
  for (const path of localStorage.getItem("asksFirst")?.split(" ") ?? [listsPath]) prefetchOnce(likelyLocale, path);
  settingsReply.then(async (reply) => {
    if (reply.status !== 200) return;
    const locale = (readIniValue(reply, "Locale") ?? "chs") || clientLanguageOf("");
    prefetchOnce(locale, listsPath);
    prefetchOnce(locale, titlePath);
    fetchClientFile(makeLanguagePackPath("main", locale));
    const moduleNames = readModuleNames((await userInfoReply).text);
    const modulePaths = moduleNames.flatMap((name) => builtModules[name] || []);
    for (const path of modulePaths) prefetchOnce(locale, path);
    writeLocalStorage("asksFirst", [listsPath, titlePath, ...modulePaths].join(" "));
    if (moduleNames.length === 0) return;
    // the page's own script needs the connection first
    await Promise.all(Object.values(requestedReplies));
    await fetchClientFile(makeModuleBatchUrl(moduleNames, locale));
    await prefetchRequestsScript();
  });
}
