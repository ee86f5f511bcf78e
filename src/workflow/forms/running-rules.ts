/** The listeners and running tasks of an open form's rules. All end when the form is closed. */
import { showFailure } from "../../app/boxes.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import type { AwaitResponse, DataLoadTask, Field, FieldEvent, Rows } from "./field.ts";

/** Thrown to cancel a task without an error: its request failed, a newer run has started, or the form was closed. */
export class RunCancelled extends Error {}

/** Thrown if data could not be loaded, after the error was shown. A form that is being saved stays open then. */
export class LoadFailed extends RunCancelled {
  /** False if the previous values were restored, so that the form lacks nothing. */
  readonly isDataMissing: boolean;
  constructor(isMissing = true) {
    super();
    this.isDataMissing = isMissing;
  }
}

export type DataLoadFunction = (ask: AwaitResponse) => unknown;

export class RunningRules {
  isClosed = false;
  /** A WeakMap, so that removed rows and their listeners are freed. */
  private readonly listenersByField = new WeakMap<object, { when: FieldEvent; run: () => unknown }[]>();
  private readonly runningPromises = new Set<Promise<void>>();
  /** Tasks whose last run failed. True if the form lacks their data. */
  private readonly isDataMissingByFailedTask = new Map<() => Promise<void>, boolean>();
  private failedTaskCount = 0;
  private resolveFormClosedPromise = () => {};
  private readonly formClosedPromise = new Promise<void>((resolve) => {
    this.resolveFormClosedPromise = resolve;
  });

  close(): void {
    this.isClosed = true;
    this.resolveFormClosedPromise();
  }

  // arrow functions, because rules destructure the form

  on = (fields: readonly (Field | Rows)[], run: () => unknown, when: FieldEvent = "input"): void => {
    for (const field of fields)
      this.listenersByField.set(field, [...(this.listenersByField.get(field) ?? []), { when, run }]);
  };

  makeDataLoadTask = (run: DataLoadFunction): DataLoadTask => {
    let cancelPreviousRun = () => {};
    let lastRunPromise: Promise<void> | undefined;
    const startRun = () => {
      // cancel the previous run, so that saving doesn't wait for its response
      cancelPreviousRun();
      const cancellationPromise = new Promise<void>((resolve) => {
        cancelPreviousRun = resolve;
      });
      this.isDataMissingByFailedTask.delete(startRun);
      lastRunPromise = this.runTask(run, cancellationPromise, startRun);
      this.trackPromise(lastRunPromise);
      return lastRunPromise;
    };
    return Object.assign(startRun, {
      ensureLoaded: () =>
        lastRunPromise && !this.isDataMissingByFailedTask.has(startRun) ? lastRunPromise : startRun(),
    });
  };

  onFieldEvent(field: Field | Rows, event: FieldEvent): void {
    // users may choose the same value again because something could not be loaded: retry
    if (event === "same") for (const retryTask of [...this.isDataMissingByFailedTask.keys()]) void retryTask();
    for (const { when, run } of this.listenersByField.get(field) ?? []) if (when === event) this.trackPromise(run());
  }

  /** Saving the form waits for this result, if it is a promise. */
  trackPromise(result: unknown): void {
    if (!(result instanceof Promise)) return;
    const trackedPromise: Promise<void> = result
      .catch(rethrowLater)
      .then(() => void this.runningPromises.delete(trackedPromise));
    this.runningPromises.add(trackedPromise);
  }

  private async runTask(
    run: DataLoadFunction,
    cancellationPromise: Promise<void>,
    start: () => Promise<void>,
  ): Promise<void> {
    if (this.isClosed) return;
    try {
      await run(this.makeCancellableAwait(cancellationPromise, () => this.isDataMissingByFailedTask.set(start, false)));
    } catch (error) {
      if (error instanceof LoadFailed) {
        this.failedTaskCount += 1;
        this.isDataMissingByFailedTask.set(start, error.isDataMissing);
      }
      if (!(error instanceof RunCancelled)) rethrowLater(error);
    }
  }

  /** Creates the `ask` of a run, which throws as soon as `cancellationPromise` resolves. */
  makeCancellableAwait(
    cancellationPromise: Promise<void> = this.formClosedPromise,
    onFailure = () => {},
  ): AwaitResponse {
    let isCancelled = false;
    void cancellationPromise.then(() => {
      isCancelled = true;
    });
    return async (answer, errorKey, restore) => {
      const resultOrCancelled = await Promise.race([answer, cancellationPromise]);
      if (!resultOrCancelled || isCancelled || this.isClosed) throw new RunCancelled();
      if (resultOrCancelled.bOk) return resultOrCancelled.value;
      onFailure();
      const arePreviousValuesRestored = restore?.() === true;
      if (!errorKey) throw new RunCancelled();
      showFailure(errorKey, resultOrCancelled);
      throw new LoadFailed(!arePreviousValuesRestored);
    };
  }

  /** Waits until the form is built and all rules have ended, or the form is closed. Returns false if one has failed. */
  async waitForRunningRules(built: Promise<void>): Promise<boolean> {
    const { failedTaskCount } = this;
    await Promise.race([built, this.formClosedPromise]);
    // a rule may start others
    while (this.runningPromises.size > 0 && !this.isClosed)
      await Promise.race([Promise.all(this.runningPromises), this.formClosedPromise]);
    return failedTaskCount === this.failedTaskCount;
  }

  /** Runs failed tasks again. Returns false if one fails again; the error has been shown. */
  async retryFailedTasks(): Promise<boolean> {
    for (const [start, isMissing] of [...this.isDataMissingByFailedTask]) {
      if (isMissing) await start();
      if (this.isDataMissingByFailedTask.get(start)) return false;
    }
    return true;
  }
}
