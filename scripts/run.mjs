// Installs missing packages, bundles a TypeScript program for Node and runs it: node scripts/run.mjs <program.ts> [arguments]
import { basename, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { installPackages } from "./install-packages.mjs";

/** Returns the address of the bundled program. */
export async function bundle(program) {
  const { build } = await import("vite");
  const outDir = resolve("build/programs");
  await build({
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: { ssr: program, outDir, emptyOutDir: false, target: "node20" },
  });
  return pathToFileURL(resolve(outDir, `${basename(program, ".ts")}.js`));
}

if (process.argv[1] === import.meta.filename) {
  const [program] = process.argv.splice(2, 1);
  installPackages();
  await import(await bundle(program));
}
