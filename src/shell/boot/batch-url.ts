/** The addresses by which many files come in one answer: the page's first lines ask for what its loader will need. */
export const batchUrl = (paths: readonly string[], version: string | number): string =>
  `/GatherFiles?file_list=${encodeURIComponent(paths.join("|"))}&common_header=%0D%0A&ver=${version}`;

/** By this script a module that was built here hands its entry over. */
export const moduleEntryFile = "mobile/js/module.js";

/** The texts and entries of such modules. */
export function moduleBatchUrl(modules: readonly { stBModName: string; stVer: string }[], locale: string): string {
  const files = [`lpk/${locale}/main.js`, moduleEntryFile];
  const paths = modules.flatMap(({ stBModName }) => files.map((file) => `/DRes/Plugin/${stBModName}/fend/${file}`));
  return batchUrl(paths, modules.map(({ stVer }) => stVer).join("-"));
}
