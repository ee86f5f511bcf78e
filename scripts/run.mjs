// Installs missing packages, bundles a TypeScript program for Node and runs it: node scripts/run.mjs <program.ts> [arguments]
import { basename, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { installPackages } from "./install-packages.mjs";

export async function run(program) {
  installPackages();
  const { build } = await import("vite");
  const outDir = resolve("build/programs");
  await build({
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: { ssr: program, outDir, emptyOutDir: false, target: "node20" },
  });
  return import(pathToFileURL(resolve(outDir, `${basename(program, ".ts")}.js`)).href);
}

if (process.argv[1] === import.meta.filename) {
  const [program] = process.argv.splice(2, 1);
  await run(program);
}
