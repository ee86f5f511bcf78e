/** One action on a request at a time: a second tap is not a second action. */
import type { Hook } from "../../app/hook-registry.ts";
import { rethrowLater } from "../../core/rethrow.ts";

export class OneAction {
  private readonly state: { busy: boolean };
  private turn = 0;

  constructor(state: { busy: boolean }) {
    this.state = state;
  }

  /** What is on its way belongs to a view that was left. */
  drop(): void {
    this.turn += 1;
  }

  async run(action: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
    if (this.state.busy) return;
    this.state.busy = true;
    this.turn += 1;
    const turn = this.turn;
    try {
      await action(() => turn === this.turn);
    } finally {
      if (turn === this.turn) this.state.busy = false;
    }
  }

  /**
   * Asks a type's hook whether the action may go on. One that never says so ends the action silently,
   * so meanwhile the user may begin another, which then counts.
   */
  consent(hook: Hook | null | undefined, owner: unknown): Promise<void> {
    if (!hook) return Promise.resolve();
    const turn = this.turn;
    return new Promise((goOn) => {
      let hasAgreed = false;
      const agree = () => {
        hasAgreed = true;
        if (turn === this.turn) this.state.busy = true;
        goOn();
      };
      const release = () => {
        if (!hasAgreed && turn === this.turn) this.state.busy = false;
      };
      const asked = (async () => hook.call(owner, agree))();
      asked.then(release, (error) => {
        release();
        rethrowLater(error);
      });
    });
  }
}
