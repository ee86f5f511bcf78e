/** Makes addresses that return many files in one response. The inline script of the main page prefetches some of them. */
import { versionQuery } from "../../app/version-query.ts";

export const batchUrl = (paths: readonly string[], version: string | number): string =>
  `/GatherFiles?file_list=${encodeURIComponent(paths.join("|"))}&common_header=%0D%0A&${versionQuery(version)}`;

/** The entry script of a module that was built with the client. */
export const moduleEntryFile = "mobile/js/module.js";

/** Returns the address of the texts and entry scripts of modules that were built with the client. */
export function moduleBatchUrl(modules: readonly { stBModName: string; stVer: string }[], locale: string): string {
  const files = [`lpk/${locale}/main.js`, moduleEntryFile];
  const paths = modules.flatMap(({ stBModName }) => files.map((file) => `/DRes/Plugin/${stBModName}/fend/${file}`));
  return batchUrl(paths, modules.map(({ stVer }) => stVer).join("-"));
}
