import type { Reporter, TestModule } from "vitest/node";

/**
 * Lists the tests that needed a retry, because most of them hide a fault, and ends with one line of totals. A file that
 * can't be loaded counts as a failure.
 */
export class TotalReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests) {
      const tries = test.diagnostic()?.retryCount ?? 0;
      if (tries === 0) continue;
      console.log(`needed ${tries + 1} tries: ${test.module.relativeModuleId} > ${test.fullName}`);
      for (const { message, stacks } of test.result().errors ?? []) {
        const lines = message.split("\n");
        const waited = lines.find((line) => line.includes("waiting for"));
        const [place] = stacks ?? [];
        console.log(`  ${lines[0]}${waited ? ` ${waited.trim()}` : ""}${place ? ` (line ${place.line})` : ""}`);
      }
    }
    const count = (state: string) => tests.filter((test) => test.result().state === state).length;
    const unloaded = modules.filter((module) => module.errors().length > 0).length;
    console.log(`${count("passed")} passed, ${count("failed") + unloaded + errors.length} failed`);
  }
}
