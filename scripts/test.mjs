// npm test: everything that must hold, on a machine with only Node and npm.
import { spawnSync } from "node:child_process";
import { ready } from "./ready.mjs";

function step(title, program, ...parameters) {
  console.log(`\n== ${title}`);
  const { status } = spawnSync(process.execPath, [program, ...parameters], { stdio: "inherit" });
  if (status !== 0) {
    console.error(`\n${title}: failed`);
    process.exit(status ?? 1);
  }
}

ready();
step("types", "node_modules/vue-tsc/bin/vue-tsc.js", "--noEmit");
step("style", "node_modules/@biomejs/biome/bin/biome", "check", "--error-on-warnings", ".");
step("imports and language packs", "scripts/run.mjs", "scripts/check.ts");
step("build", "scripts/run.mjs", "scripts/build.ts", "--samples");
step("browser", "scripts/run.mjs", "scripts/find-browser.ts");
step("tests", "node_modules/vitest/vitest.mjs", "run");
