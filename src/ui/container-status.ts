import { withLoadMask } from "../app/page-ui.ts";
import { addAliases } from "../core/aliases.ts";
import { runSafely } from "../core/rethrow.ts";
import { runCancellable, showLoadingError } from "./lazy-view.ts";
import { cancelNavigation } from "./pending-navigation.ts";

/** Tells whether a view has loaded. If the user opens it before, the load mask shows until the view is ready. */
export class CContainerStatus {
  isLoaded = false;
  private pendingAction: { run: () => void; isLatest: () => boolean; end: () => void } | null = null;
  private loadingFailure: { show: () => void; retry?: () => void } | null = null;

  /** Calls `run` as soon as the view has loaded, unless the user has cancelled it by then. */
  runWhenLoaded(run: () => void): void {
    const firstPendingAction = this.takePendingAction();
    const { loadingFailure } = this;
    cancelNavigation();
    if (this.isLoaded) {
      run();
    } else if (loadingFailure && !loadingFailure.retry) {
      loadingFailure.show();
    } else {
      // if the user taps twice, the first tap counts
      void runCancellable((isLatest) => {
        const loadingPromise = new Promise<void>((end) => {
          this.pendingAction = { run: firstPendingAction ?? run, isLatest, end };
        });
        return withLoadMask(loadingPromise);
      });
      this.loadingFailure = null;
      loadingFailure?.retry?.();
    }
  }

  /** Called when the view has loaded. Returns false if no tap waits for it: then it stays hidden. */
  finishLoading(): boolean {
    if (this.isLoaded) return true;
    this.isLoaded = true;
    const pendingAction = this.takePendingAction();
    // an error in `run` must not look like a failure to load
    if (pendingAction) runSafely(pendingAction);
    return pendingAction !== undefined;
  }

  /** Shows the error if the user is waiting, and at each later tap. With `retry`, a later tap calls `retry` instead. */
  markAsFailed(error: unknown, retry?: () => void): void {
    if (this.isLoaded) return;
    const showError = () => showLoadingError(error);
    this.loadingFailure = { show: showError, retry };
    if (this.takePendingAction()) showError();
  }

  /** Hides the load mask, and returns the function that the tap has passed to `runWhenLoaded`, unless the user has cancelled it. */
  private takePendingAction(): (() => void) | undefined {
    const { pendingAction } = this;
    pendingAction?.end();
    this.pendingAction = null;
    return pendingAction?.isLatest() ? pendingAction.run : undefined;
  }

  // ---- for third-party code ----

  get nCurStatus(): number {
    return this.isLoaded ? 2 : this.pendingAction ? 1 : 0;
  }
  set nCurStatus(status: number) {
    this.isLoaded = false;
    if (status === 2) this.finishLoading();
    else if (status === 1) this.runWhenLoaded(() => {});
    else this.takePendingAction();
  }
  /** True if the view has been neither loaded nor opened yet. */
  IsInit = (): boolean => this.nCurStatus === 0;
  /** True if the view has been opened, but is still loading. */
  IsWaiting = (): boolean => this.nCurStatus === 1;
  IsCompleted = (): boolean => this.isLoaded;
  ChangeStatusToCompleted(): boolean {
    return this.finishLoading();
  }
}

addAliases(CContainerStatus, {
  ChangeStatusToWaiting: "runWhenLoaded",
});
