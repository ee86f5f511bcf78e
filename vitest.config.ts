import { availableParallelism } from "node:os";
import vue from "@vitejs/plugin-vue";
import { defineConfig } from "vitest/config";
import { asScript } from "./scripts/as-script.ts";
import { countedLoops } from "./scripts/counted-loops.ts";
import { TotalReporter } from "./scripts/total-reporter.ts";

// what is waited for comes when the machine has time for it
const patience = { poll: { timeout: 30_000 } };
const browserTests = {
  // several phones take part in one test, and each loads its page anew; what hangs is found by its own wait
  testTimeout: 300_000,
  hookTimeout: 120_000,
  expect: patience,
  // a machine that is busy for a moment is no fault of the client
  retry: 2,
};
const measuring = "e2e/smooth.test.ts";

export default defineConfig({
  test: {
    reporters: ["default", new TotalReporter()],
    projects: [
      {
        plugins: [vue(), asScript, countedLoops],
        test: {
          name: "unit",
          include: ["{src,server,modules,scripts}/**/*.test.ts"],
          environment: "node",
          setupFiles: "scripts/patient-waits.ts",
          expect: patience,
          // forms with an interpreter take seconds where the cores are busy
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        plugins: [vue(), asScript, countedLoops],
        test: {
          ...browserTests,
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          exclude: [measuring],
          // each file has its own server and browser
          maxWorkers: Math.min(6, availableParallelism() + 1),
          sequence: { groupOrder: 1 },
        },
      },
      { test: { ...browserTests, name: "alone", include: [measuring], sequence: { groupOrder: 2 } } },
    ],
  },
});
