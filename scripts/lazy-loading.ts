/** Makes each `import()` call `fetchAndImport` with the list of all files that it needs. */
import { resolve } from "node:path";
import type { BuildOptions, Plugin } from "vite";

const helper = "\0vite/preload-helper.js";

export const lazyLoading: Plugin = {
  name: "lazy-loading",
  enforce: "pre",
  load: {
    order: "pre",
    handler: (id) =>
      id === helper
        ? `export { fetchAndImport as __vitePreload } from ${JSON.stringify(resolve("src/app/lazy-loading.ts"))};`
        : undefined,
  },
};

export const preloadFiles: BuildOptions["modulePreload"] = {
  polyfill: false,
  resolveDependencies: (file, others, { hostType }) => (hostType === "js" ? [...new Set([file, ...others])] : others),
};
