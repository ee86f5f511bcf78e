// Bundles a TypeScript program for Node and runs it: node scripts/run.mjs <program.ts> [arguments]
import { basename, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { rolldown } from "rolldown";

export async function bundleForNode(program) {
  const file = resolve("build", `${basename(program, ".ts")}.mjs`);
  const bundle = await rolldown({ input: program, platform: "node", external: /^[^./]/, logLevel: "warn" });
  await bundle.write({ file, format: "esm", codeSplitting: false });
  await bundle.close();
  return pathToFileURL(file).href;
}

if (process.argv[1] === import.meta.filename) {
  const [program] = process.argv.splice(2, 1);
  await import(await bundleForNode(program));
}
