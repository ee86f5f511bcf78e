import { runSafely } from "#client";

/** Planned formulas or scripts by a key, so that one that is planned twice runs once. */
type ScriptQueue = Map<unknown, () => void>;
/** A formula or script that runs more often than this after one change is in an endless loop. */
const maxRunsPerChange = 10;

/** Runs the planned formulas and scripts after a change. They can plan others, so it continues until none is left. */
export class ScriptQueues {
  // they run in this order, so that scripts see the results of all formulas
  readonly formulas: ScriptQueue = new Map();
  readonly scriptsAfterOtherSectionsChange: ScriptQueue = new Map();
  readonly eventScripts: ScriptQueue = new Map();
  private isRunning = false;

  runAll(reportEndlessLoop: () => void): void {
    if (this.isRunning) return;
    this.isRunning = true;
    const runCountByScript = new Map<unknown, number>();
    const findNextQueue = () =>
      [this.formulas, this.scriptsAfterOtherSectionsChange, this.eventScripts].find(({ size }) => size > 0);
    for (let queue = findNextQueue(); queue; queue = findNextQueue()) {
      const [first] = queue;
      const [key, step] = first!;
      queue.delete(key);
      const runCount = (runCountByScript.get(key) ?? 0) + 1;
      runCountByScript.set(key, runCount);
      runSafely(runCount > maxRunsPerChange ? reportEndlessLoop : step);
    }
    this.isRunning = false;
  }
}
