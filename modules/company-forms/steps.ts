import { guarded } from "#client";

type Waiting = Map<unknown, () => void>;
/** A step that comes back more often after one change goes round in a circle. */
const mostRounds = 10;

/**
 * What follows from a change, until nothing changes any more. Each step waits under a key of its own, so it is done once
 * for all that has changed, whether that is one line or two hundred.
 */
export class Steps {
  // each kind finds all that the ones before have changed
  readonly formulas: Waiting = new Map();
  readonly ofOthers: Waiting = new Map();
  readonly ofUser: Waiting = new Map();
  private isRunning = false;

  run(tellCircle: () => void): void {
    if (this.isRunning) return;
    this.isRunning = true;
    const rounds = new Map<unknown, number>();
    const next = () => [this.formulas, this.ofOthers, this.ofUser].find(({ size }) => size > 0);
    for (let waiting = next(); waiting; waiting = next()) {
      const [first] = waiting;
      const [key, step] = first!;
      waiting.delete(key);
      const round = (rounds.get(key) ?? 0) + 1;
      rounds.set(key, round);
      guarded(round > mostRounds ? tellCircle : step);
    }
    this.isRunning = false;
  }
}
