/** `import code from "./program.ts?as-script"` gives a program as the text of one script, for the interpreter. */
import { build, type Plugin, type Rolldown } from "vite";

const query = "?as-script";

export const asScript: Plugin = {
  name: "as-script",
  enforce: "pre",
  async load(id) {
    if (!id.endsWith(query)) return null;
    const built = await build({
      configFile: false,
      logLevel: "warn",
      publicDir: false,
      build: {
        write: false,
        target: "es2022",
        lib: { entry: id.slice(0, -query.length), formats: ["iife"], name: "program" },
      },
    });
    const [{ output }] = built as Rolldown.RolldownOutput[] as [Rolldown.RolldownOutput];
    return `export default ${JSON.stringify(output[0].code)};`;
  },
};
