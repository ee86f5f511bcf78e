import { showException } from "../app/boxes.ts";
import { screens } from "../app/screens.ts";
import { guarded } from "../core/rethrow.ts";
import { wish } from "./wish.ts";

/** 0: on its way, 1: somebody waits for it, 2: here, 3: can't be built. */
export type ViewState = 0 | 1 | 2 | 3;

/** A tap on a view that is still on its way waits for it under the load mask. It opens only for who still waits. */
export class LateView {
  protected state: ViewState = 0;
  private waiting: (() => void) | null = null;
  /** Whoever has gone on since the last tap is left where they are. */
  private isWanted = () => true;
  private tell = () => {};
  private again: (() => void) | null = null;

  get isHere(): boolean {
    return this.state === 2;
  }

  open(run: () => void): void {
    const isSecondTap = this.state === 1 && this.isWanted();
    this.isWanted = wish();
    if (this.again) {
      this.state = 0;
      this.again();
      this.again = null;
    }
    if (this.state === 3) {
      this.tell();
    } else if (this.isHere) {
      run();
    } else if (!isSecondTap) {
      // whoever went back from an earlier tap has left its mask behind, too
      if (this.state === 1) screens.loadMask.Hide(this);
      this.state = 1;
      this.waiting = run;
      screens.loadMask.Show(this);
    }
  }

  /** `false` when nobody waits for the view any more: it stays out of sight until the next tap. */
  arrive(): boolean {
    if (this.isHere) return true;
    const waiting = this.settle(2);
    if (!waiting || !this.isWanted()) return false;
    // a view that is here and fails to open is no late one: that is told like any exception
    guarded(waiting);
    return true;
  }

  /** Whoever waits is told so. So is whoever taps from now on, unless a tap tries `again`. */
  fail(error: unknown, again: (() => void) | null = null): void {
    if (this.isHere) return;
    this.tell = () => showException("Unable to accomplish the specified operation", error);
    const waiting = this.settle(3);
    this.again = again;
    if (waiting && this.isWanted()) this.tell();
  }

  private settle(state: ViewState): (() => void) | null {
    const { waiting } = this;
    if (this.state === 1) screens.loadMask.Hide(this);
    Object.assign(this, { state, waiting: null, again: null });
    return waiting;
  }
}

/** For views whose script comes with the tap. */
export async function openLate<T>(loading: Promise<T>, open: (loaded: T) => void): Promise<void> {
  const view = new LateView();
  let loaded: T;
  view.open(() => open(loaded));
  try {
    loaded = await loading;
    view.arrive();
  } catch (error) {
    view.fail(error);
  }
}
