/** `import code from "./program.ts?as-script"` bundles the program with its imports, and gives the script as text. */
import { build, type Plugin, type Rolldown } from "vite";

const importAsScriptQuery = "?as-script";

export async function bundleScript(entry: string): Promise<string> {
  // Nothing is written to disk, and no config file is read, so the caller's Vite settings don't
  // affect the script.
  const buildResult = await build({
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: { write: false, target: "es2022", lib: { entry, formats: ["iife"], name: "program" } },
  });
  // One entry in one format gives one result, whose first output is the script.
  const [{ output }] = buildResult as Rolldown.RolldownOutput[] as [Rolldown.RolldownOutput];
  return output[0].code;
}

export const importProgramAsTextPlugin: Plugin = {
  name: "as-script",
  enforce: "pre",
  // Returning null leaves other modules to the remaining plugins. JSON.stringify makes the script
  // a valid string literal.
  load: async (id) =>
    id.endsWith(importAsScriptQuery)
      ? `export default ${JSON.stringify(await bundleScript(id.slice(0, -importAsScriptQuery.length)))};`
      : null,
};
