import type { Plugin } from "vite";

/**
 * Makes a plugin that changes the code of a package's file. The build fails if there is nothing to change, for example after
 * an update of the package.
 */
export function makePackageChangePlugin(name: string, file: string, change: (code: string) => string): Plugin {
  let isChanged = false;
  return {
    name,
    enforce: "pre",
    buildStart() {
      isChanged = false;
    },
    transform(code, id) {
      if (!id.endsWith(file)) return undefined;
      const changedCode = change(code);
      isChanged = changedCode !== code;
      return { code: changedCode, map: null };
    },
    buildEnd(error) {
      if (!error && !isChanged) this.error(`There is nothing to change in ${file}`);
    },
  };
}
