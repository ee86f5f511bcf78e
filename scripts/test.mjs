// npm test: runs all checks and tests. It needs only Node and npm. "--quick" skips the build and the tests.
import { spawnSync } from "node:child_process";
import { installPackages } from "./install-packages.mjs";

const steps = [
  ["types", "node_modules/vue-tsc/bin/vue-tsc.js", "--noEmit"],
  ["style", "node_modules/@biomejs/biome/bin/biome", "check", "--error-on-warnings", "."],
  ["imports, language packs and samples", "scripts/run.mjs", "scripts/check.ts"],
];
const tests = [
  ["build", "scripts/run.mjs", "scripts/build.ts", "--samples"],
  ["browser", "scripts/run.mjs", "scripts/find-browser.ts"],
  ["tests", "node_modules/vitest/vitest.mjs", "run"],
];

installPackages();
if (!process.argv.includes("--quick")) steps.push(...tests);
for (const [title, program, ...parameters] of steps) {
  console.log(`\n== ${title}`);
  const { status } = spawnSync(process.execPath, [program, ...parameters], { stdio: "inherit" });
  if (status !== 0) {
    console.error(`\n${title}: failed`);
    process.exit(status ?? 1);
  }
}
