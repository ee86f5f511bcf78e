import { withLoadMask } from "../app/screens.ts";
import { runSafely } from "../core/rethrow.ts";
import { runCancellable, showLoadingError } from "./lazy-view.ts";
import { cancelNavigation } from "./pending-navigation.ts";

/** Tells whether a view has loaded. If the user opens it before, the load mask shows until the view is ready. */
export class CContainerStatus {
  isLoaded = false;
  private pending: { run: () => void; isLatest: () => boolean; end: () => void } | null = null;
  private failure: { show: () => void; retry?: () => void } | null = null;

  /** Calls `run` as soon as the view has loaded, unless the user has cancelled it by then. */
  open(run: () => void): void {
    const first = this.takePending();
    const { failure } = this;
    cancelNavigation();
    if (this.isLoaded) {
      run();
    } else if (failure && !failure.retry) {
      failure.show();
    } else {
      // if the user taps twice, the first tap counts
      void runCancellable((isLatest) => {
        const loading = new Promise<void>((end) => {
          this.pending = { run: first ?? run, isLatest, end };
        });
        return withLoadMask(loading);
      });
      this.failure = null;
      failure?.retry?.();
    }
  }

  /** Called when the view has loaded. Returns false if no tap waits for it: then it stays hidden. */
  complete(): boolean {
    if (this.isLoaded) return true;
    this.isLoaded = true;
    const run = this.takePending();
    // an error in `run` must not look like a failure to load
    if (run) runSafely(run);
    return run !== undefined;
  }

  /** Shows the error if the user is waiting, and at each later tap. With `retry`, a later tap calls `retry` instead. */
  fail(error: unknown, retry?: () => void): void {
    if (this.isLoaded) return;
    const show = () => showLoadingError(error);
    this.failure = { show, retry };
    if (this.takePending()) show();
  }

  /** Hides the load mask, and returns the function that the tap has passed to `open`, unless the user has cancelled it. */
  private takePending(): (() => void) | undefined {
    const { pending } = this;
    pending?.end();
    this.pending = null;
    return pending?.isLatest() ? pending.run : undefined;
  }

  // ---- for third-party code ----

  get nCurStatus(): number {
    return this.isLoaded ? 2 : this.pending ? 1 : 0;
  }
  set nCurStatus(status: number) {
    this.isLoaded = false;
    if (status === 2) this.complete();
    else if (status === 1) this.open(() => {});
    else this.takePending();
  }
  IsInit = (): boolean => this.nCurStatus === 0;
  IsWaiting = (): boolean => this.nCurStatus === 1;
  IsCompleted = (): boolean => this.isLoaded;
  ChangeStatusToWaiting(fnCompleted: () => void): void {
    this.open(fnCompleted);
  }
  ChangeStatusToCompleted(): boolean {
    return this.complete();
  }
}
