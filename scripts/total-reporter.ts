import type { Reporter, TestModule } from "vitest/node";

/**
 * Lists the tests that needed a retry, because most of them hide a fault, and ends with one line of totals. A file that
 * can't be loaded counts as a failure.
 */
export class TotalReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests) {
      const retryCount = test.diagnostic()?.retryCount ?? 0;
      if (retryCount === 0) continue;
      console.log(`needed ${retryCount + 1} tries: ${test.module.relativeModuleId} > ${test.fullName}`);
      for (const { message, stacks } of test.result().errors ?? []) {
        const lines = message.split("\n");
        const awaitedElementLine = lines.find((line) => line.includes("waiting for"));
        const [firstFrame] = stacks ?? [];
        console.log(
          `  ${lines[0]}${awaitedElementLine ? ` ${awaitedElementLine.trim()}` : ""}${firstFrame ? ` (line ${firstFrame.line})` : ""}`,
        );
      }
    }
    const countTests = (state: string) => tests.filter((test) => test.result().state === state).length;
    const failedFileCount = modules.filter((module) => module.errors().length > 0).length;
    console.log(`${countTests("passed")} passed, ${countTests("failed") + failedFileCount + errors.length} failed`);
  }
}
