/** Makes each `import()` call `fetchAndImport` with the list of all files that it needs. */
import { resolve } from "node:path";
import type { BuildOptions } from "vite";
import { makePackageChangePlugin } from "./change-package.ts";

/** Vite calls this file's function for each `import()`. */
export const lazyLoadingPlugin = makePackageChangePlugin(
  "lazy-loading",
  "vite/preload-helper.js",
  () => `export { fetchAndImport as __vitePreload } from ${JSON.stringify(resolve("src/app/lazy-loading.ts"))};`,
);

export const modulePreloadOptions: BuildOptions["modulePreload"] = {
  polyfill: false,
  resolveDependencies: (file, others, { hostType }) => (hostType === "js" ? [...new Set([file, ...others])] : others),
};
