import { runSafely } from "#client";

/** Planned formulas or scripts by a key, so that one that is planned twice runs once. */
type PendingSteps = Map<unknown, () => void>;
/** A formula or script that runs more often than this after one change is in an endless loop. */
const maxRounds = 10;

/** Runs the planned formulas and scripts after a change. They can plan others, so it continues until none is left. */
export class Cascade {
  // they run in this order, so that scripts see the results of all formulas
  readonly formulas: PendingSteps = new Map();
  readonly outerScripts: PendingSteps = new Map();
  readonly eventScripts: PendingSteps = new Map();
  private isRunning = false;

  run(reportEndlessLoop: () => void): void {
    if (this.isRunning) return;
    this.isRunning = true;
    const rounds = new Map<unknown, number>();
    const next = () => [this.formulas, this.outerScripts, this.eventScripts].find(({ size }) => size > 0);
    for (let waiting = next(); waiting; waiting = next()) {
      const [first] = waiting;
      const [key, step] = first!;
      waiting.delete(key);
      const round = (rounds.get(key) ?? 0) + 1;
      rounds.set(key, round);
      runSafely(round > maxRounds ? reportEndlessLoop : step);
    }
    this.isRunning = false;
  }
}
