/** Each `import()` names all files that it needs, and gets them through `loadPart`. */
import { resolve } from "node:path";
import type { BuildOptions, Plugin } from "vite";

const helper = "\0vite/preload-helper.js";

export const lateParts: Plugin = {
  name: "late-parts",
  enforce: "pre",
  load: {
    order: "pre",
    handler: (id) =>
      id === helper
        ? `export { loadPart as __vitePreload } from ${JSON.stringify(resolve("src/app/late-parts.ts"))};`
        : undefined,
  },
};

export const withOwnFile: BuildOptions["modulePreload"] = {
  polyfill: false,
  resolveDependencies: (file, others, { hostType }) => (hostType === "js" ? [...new Set([file, ...others])] : others),
};
