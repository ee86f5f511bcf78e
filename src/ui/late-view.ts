import { showException } from "../app/boxes.ts";
import { screens } from "../app/screens.ts";
import { guarded } from "../core/rethrow.ts";
import { wish } from "./wish.ts";

/** A tap on a view that is still on its way waits for it under the load mask. It opens only for who still waits. */
export class CContainerStatus {
  isHere = false;
  private waiting: { run: () => void; isWanted: () => boolean } | null = null;
  private failure: { tell: () => void; again?: () => void } | null = null;

  open(run: () => void): void {
    const first = this.letGo();
    const isWanted = wish();
    const { failure } = this;
    if (this.isHere) {
      run();
    } else if (failure && !failure.again) {
      failure.tell();
    } else {
      // of two taps the first counts, unless its user has gone on
      this.waiting = { run: first ?? run, isWanted };
      screens.loadMask.Show(this);
      this.failure = null;
      failure?.again?.();
    }
  }

  /** `false` when nobody waits for the view any more: it stays out of sight until the next tap. */
  arrive(): boolean {
    if (this.isHere) return true;
    this.isHere = true;
    const run = this.letGo();
    // a view that is here and fails to open is no late one: that is told like any exception
    if (run) guarded(run);
    return run !== undefined;
  }

  /** Whoever waits is told so. So is whoever taps from now on, unless a tap tries `again`. */
  fail(error: unknown, again?: () => void): void {
    if (this.isHere) return;
    const tell = () => showException("Unable to accomplish the specified operation", error);
    this.failure = { tell, again };
    if (this.letGo()) tell();
  }

  /** Gives what the last tap wanted to open, if its user still waits. */
  private letGo(): (() => void) | undefined {
    const { waiting } = this;
    if (waiting) screens.loadMask.Hide(this);
    this.waiting = null;
    return waiting?.isWanted() ? waiting.run : undefined;
  }

  // ---- by the names that others call ----

  get nCurStatus(): number {
    return this.isHere ? 2 : this.waiting ? 1 : 0;
  }
  set nCurStatus(status: number) {
    this.isHere = false;
    if (status === 2) this.arrive();
    else if (status === 1) this.open(() => {});
    else this.letGo();
  }
  IsInit = (): boolean => this.nCurStatus === 0;
  IsWaiting = (): boolean => this.nCurStatus === 1;
  IsCompleted = (): boolean => this.isHere;
  ChangeStatusToWaiting(fnCompleted: () => void): void {
    this.open(fnCompleted);
  }
  ChangeStatusToCompleted(): boolean {
    return this.arrive();
  }
}

/** For views whose script comes with the tap. */
export async function openLate<T>(loading: Promise<T>, open: (loaded: T) => void): Promise<void> {
  const view = new CContainerStatus();
  let loaded: T;
  view.open(() => open(loaded));
  try {
    loaded = await loading;
    view.arrive();
  } catch (error) {
    view.fail(error);
  }
}
