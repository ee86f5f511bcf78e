/** Inline script of the main page. Requests data, texts and modules while the page's own script loads. */

import { buildInfo, packPath } from "../../app/build-files.ts";
import { fetchClientFile } from "../../app/network.ts";
import { isValidFile, type Reply } from "../../app/reply.ts";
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
  if (isValidFile(reply)) document.head.append(link);
}

const [listsPath, titlePath] = ["/KVB/LCore/BatchRetriveList", "/KVB/CLI/GetTitle"] as const;
const requested: Record<string, Promise<Reply>> = {};
const prefetchOnce = (locale: string, path: string) => (requested[locale + path] ??= prefetch(path, locale));

/** Names of the installed modules that were built with the client, in the server's order. */
function modulesIn(self: string): string[] {
  const modules = [...self.matchAll(/^\[Modules\\(\d+)\]\s+Name:STRING=(.*?)\s*$/gm)];
  return modules
    .sort(([, a], [, b]) => Number(a) - Number(b))
    .map(([, , name = ""]) => name)
    .filter((name) => name in builtModules);
}

if (localStorage.getItem("bIsNative") !== "true") {
  prefetch("/KVB/CLI/GetAppVersion");
  const self = prefetch("/KVB/LCore/Self/Get");
  const settings = prefetch("/KVB/LCore/Settings/Get");
  // Language and modules are most likely the same as on the last visit, so request their data without waiting for the
  // responses above. On a first visit, only the lists are requested, because the scripts need the connection.
  const likelyLocale = localStorage.getItem("locale") ?? clientLanguageOf(navigator.language);
  for (const path of localStorage.getItem("asksFirst")?.split(" ") ?? [listsPath]) prefetchOnce(likelyLocale, path);
  settings.then(async (reply) => {
    if (reply.status !== 200) return;
    const locale = (readIniValue(reply, "Locale") ?? "chs") || clientLanguageOf("");
    prefetchOnce(locale, listsPath);
    prefetchOnce(locale, titlePath);
    fetchClientFile(packPath("main", locale));
    const modules = modulesIn((await self).text);
    const modulePaths = modules.flatMap((name) => builtModules[name] || []);
    for (const path of modulePaths) prefetchOnce(locale, path);
    writeLocalStorage("asksFirst", [listsPath, titlePath, ...modulePaths].join(" "));
    if (modules.length === 0) return;
    // the page's own script needs the connection first
    await Promise.all(Object.values(requested));
    await fetchClientFile(makeModuleBatchUrl(modules, locale));
    await prefetchRequestsScript();
  });
}
