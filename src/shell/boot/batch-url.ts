/** Makes addresses that return many files in one response. The inline script of the main page prefetches some of them. */
import { buildInfo, withBuildId } from "../../app/build-files.ts";
import { clientLanguageOf } from "../../core/languages.ts";

export const makeBatchUrl = (paths: readonly string[], version?: string | number): string =>
  `/GatherFiles?file_list=${encodeURIComponent(paths.join("|"))}&common_header=%0D%0A&ver=${version}`;

/** Files of a module that was built with the client: its entry script, and its texts as a script. */
export const moduleFilePaths = {
  entry: "mobile/js/module.js",
  textsFor: (locale: string): string => `lpk/${clientLanguageOf(locale)}/main.js`,
};

/** Returns the address of the texts and entry scripts of these modules. */
export function makeModuleBatchUrl(names: readonly string[], locale: string): string {
  const filePathsInModule = [moduleFilePaths.textsFor(locale), moduleFilePaths.entry];
  const paths = names.flatMap((name) =>
    filePathsInModule.map((file) => withBuildId(`/DRes/Plugin/${name}/fend/${file}`)),
  );
  return makeBatchUrl(paths, buildInfo.id);
}
