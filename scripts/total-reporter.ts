import type { Reporter, TestModule } from "vitest/node";

/**
 * Ends the run with one plain line; a file that cannot even be loaded counts as a failure. Before it stands every case
 * that needed a second try: most often that hides a fault.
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
