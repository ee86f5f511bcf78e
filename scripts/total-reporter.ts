import type { Reporter, TestModule } from "vitest/node";

/** Ends the run with one plain line; a file that cannot even be loaded counts as a failure. */
export class TotalReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const states = modules.flatMap((module) => [...module.children.allTests()].map((test) => test.result().state));
    const count = (state: string) => states.filter((one) => one === state).length;
    const unloaded = modules.filter((module) => module.errors().length > 0).length;
    console.log(`${count("passed")} passed, ${count("failed") + unloaded + errors.length} failed`);
  }
}
