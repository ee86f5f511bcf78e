/** Stands in the main page itself. */
import { nearestLocale } from "../../core/languages.ts";
import { ask, askFile, valueIn } from "../boot/first-lines.ts";
import { gatheredModules } from "../boot/gathered.ts";

/** Both are put in by the build. */
declare const OWN_MODULES: Record<string, string>;
declare const REQUESTS_SCRIPT: string;

const own = OWN_MODULES;
globalThis.ownModules = own;

const preload = (link: Partial<HTMLLinkElement>) =>
  document.head.append(Object.assign(document.createElement("link"), link));
/** What the first tap most likely needs. */
const preloadRequests = () => preload({ rel: "modulepreload", crossOrigin: "", href: REQUESTS_SCRIPT });
const askIn = (locale: string, path: string) => ask(path, { "X-Locale": locale });

/** The installed modules that were built with the client, in the server's order. */
function modulesIn(self: string) {
  const modules = [...self.matchAll(/^\[Modules\\(\d+)\]\s+Name:STRING=(.*?)\s+Version:STRING=(.*?)\s*$/gm)];
  return modules
    .sort(([, a], [, b]) => Number(a) - Number(b))
    .map(([, , stBModName = "", stVer = ""]) => ({ stBModName, stVer }))
    .filter(({ stBModName }) => stBModName in own);
}

if (localStorage.getItem("bIsNative") !== "true") {
  // the user's language is most likely that of the last visit
  const likely = localStorage.getItem("locale") ?? nearestLocale(navigator.language);
  const version = askIn(likely, "/KVB/CLI/GetAppVersion");
  const self = askIn(likely, "/KVB/LCore/Self/Get");
  let lists = askIn(likely, "/KVB/LCore/BatchRetriveList");
  askIn(likely, "/KVB/LCore/Settings/Get").then(async (reply) => {
    if (reply.status !== 200) return;
    const locale = (valueIn(reply, "Locale") ?? "chs") || nearestLocale("");
    if (locale !== likely) lists = askIn(locale, "/KVB/LCore/BatchRetriveList");
    askIn(locale, "/KVB/CLI/GetTitle");
    askFile(`/lpk/${locale}/main.json`, valueIn(await version, "Version"));
    const modules = modulesIn((await self).text);
    if (modules.length === 0) return;
    for (const { stBModName } of modules) if (own[stBModName]) askIn(locale, own[stBModName]);
    // the line is idle when they have come, and the people of a large company, too
    const onload = () => lists.then(preloadRequests);
    preload({ rel: "preload", as: "script", href: gatheredModules(modules, locale), onload });
  });
}
