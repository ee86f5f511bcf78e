import { screens } from "../app/screens.ts";
import { wish } from "./wish.ts";

type Status = 0 | 1 | 2 | 3;

/** A tap on a view that is still being built waits for it under the load mask. */
export class CContainerStatus {
  nCurStatus: Status = 0;
  private waiting: (() => void) | null = null;
  /** Whoever has gone on since the last tap is left where they are. */
  private isWanted = () => true;
  private failed: (() => void) | null = null;
  private again: (() => void) | null = null;

  IsInit = (): boolean => this.nCurStatus === 0;
  IsWaiting = (): boolean => this.nCurStatus === 1;
  IsCompleted = (): boolean => this.nCurStatus === 2;

  ChangeStatusToWaiting(fnCompleted: () => void): void {
    const isSecondTap = this.nCurStatus === 1 && this.isWanted();
    this.isWanted = wish();
    if (this.again) {
      this.nCurStatus = 0;
      this.again();
      this.again = null;
    }
    if (this.nCurStatus === 3) {
      this.failed?.();
    } else if (this.nCurStatus === 2) {
      fnCompleted();
    } else if (!isSecondTap) {
      // whoever went back from an earlier tap has left its mask behind, too
      if (this.nCurStatus === 1) screens.loadMask.Hide(this);
      this.nCurStatus = 1;
      this.waiting = fnCompleted;
      screens.loadMask.Show(this);
    }
  }

  /** `false` when nobody waits for the view any more: it stays out of sight until the next tap. */
  ChangeStatusToCompleted(): boolean {
    if (this.nCurStatus === 2) return true;
    const waiting = this.settle(2);
    if (!waiting || !this.isWanted()) return false;
    waiting();
    return true;
  }

  /** The view can't be built: whoever waits is told so. So is whoever taps from now on, unless a tap tries `again`. */
  ChangeStatusToFailed(tell: () => void, again: (() => void) | null = null): void {
    if (this.nCurStatus === 2) return;
    this.failed = tell;
    const waiting = this.settle(3);
    this.again = again;
    if (waiting && this.isWanted()) tell();
  }

  private settle(status: Status): (() => void) | null {
    const waiting = this.waiting;
    if (this.nCurStatus === 1) screens.loadMask.Hide(this);
    this.nCurStatus = status;
    this.waiting = null;
    this.again = null;
    return waiting;
  }
}
