import { guarded } from "#client";

type Step = () => void;
/** A step that comes back more often after one change goes round in a circle. */
const mostRounds = 10;

/**
 * What follows from a change, until nothing changes any more. A step that waits already stays one: it is done once for
 * all that has changed, whether that is one line or two hundred.
 */
export class Steps {
  /** Those of a later turn find all that the ones before have changed. */
  private readonly turns = [0, 1, 2].map(() => new Map<unknown, Step>());
  private isRunning = false;
  private readonly tellCircle: Step;

  constructor(tellCircle: Step) {
    this.tellCircle = tellCircle;
  }

  add(turn: 0 | 1 | 2, key: unknown, step: Step): void {
    this.turns[turn]!.set(key, step);
  }

  run(): void {
    if (this.isRunning) return;
    this.isRunning = true;
    const rounds = new Map<unknown, number>();
    const next = () => this.turns.find(({ size }) => size > 0);
    for (let turn = next(); turn; turn = next()) {
      const [first] = turn;
      const [key, step] = first!;
      turn.delete(key);
      const round = (rounds.get(key) ?? 0) + 1;
      rounds.set(key, round);
      guarded(round > mostRounds ? this.tellCircle : step);
    }
    this.isRunning = false;
  }
}
