import { availableParallelism } from "node:os";
import vue from "@vitejs/plugin-vue";
import { defineConfig } from "vitest/config";
import { importProgramAsTextPlugin } from "./scripts/as-script.ts";
import { TotalReporter } from "./scripts/total-reporter.ts";
import { wasmLoopLimitPlugin } from "./scripts/wasm-loop-limit.ts";

// long, because the machine may be busy
const pollTimeout = { poll: { timeout: 30_000 } };
const browserTests = {
  // one test may open several phones; a wait that hangs has its own timeout
  testTimeout: 300_000,
  hookTimeout: 120_000,
  expect: pollTimeout,
  // a test may fail because the machine is busy
  retry: 2,
};
/** Measures time, so it runs alone. */
const timeMeasurements = "e2e/long-tasks.test.ts";

export default defineConfig({
  test: {
    reporters: ["default", new TotalReporter()],
    projects: [
      {
        plugins: [vue(), importProgramAsTextPlugin, wasmLoopLimitPlugin],
        test: {
          name: "unit",
          include: ["{src,server,modules,scripts}/**/*.test.ts"],
          environment: "node",
          setupFiles: "scripts/wait-timeout.ts",
          expect: pollTimeout,
          // forms with an interpreter take seconds on a busy machine
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        plugins: [vue(), importProgramAsTextPlugin, wasmLoopLimitPlugin],
        test: {
          ...browserTests,
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          exclude: [timeMeasurements],
          // each file has its own server and browser
          maxWorkers: Math.min(6, availableParallelism() + 1),
          sequence: { groupOrder: 1 },
        },
      },
      { test: { ...browserTests, name: "alone", include: [timeMeasurements], sequence: { groupOrder: 2 } } },
    ],
  },
});
