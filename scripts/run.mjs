// Bundles a TypeScript program for Node and runs it: node scripts/run.mjs <program.ts> [arguments]
import { basename, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "vite";

const [program] = process.argv.splice(2, 1);
const outDir = resolve("build");
await build({
  configFile: false,
  logLevel: "warn",
  publicDir: false,
  build: { ssr: program, outDir, emptyOutDir: false, target: "node20" },
});
await import(pathToFileURL(resolve(outDir, `${basename(program, ".ts")}.js`)).href);
