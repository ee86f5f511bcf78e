/** What the rules of an open form listen to and have begun; nothing of it outlives the form. */
import { showFailure } from "../../app/boxes.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import type { Ask, Field, FieldEvent, Rows, Task } from "./field.ts";

/** Ends a run quietly: its answer failed, came late, or nobody waits for it any more. */
export class RunCancelled extends Error {}

/** What was asked for did not come: the form differs from what people saw when they sent it. */
export class LoadFailed extends RunCancelled {
  /** The form lacks it still; false when all is as it was before. */
  readonly isMissing: boolean;
  constructor(isMissing = true) {
    super();
    this.isMissing = isMissing;
  }
}

type Run = (ask: Ask) => unknown;

export class RunningRules {
  isClosed = false;
  /** A row that is gone takes its listeners along. */
  private readonly listeners = new WeakMap<object, { when: FieldEvent; run: () => unknown }[]>();
  private readonly running = new Set<Promise<void>>();
  /** Tasks for which an answer has failed in their last run; true: the form lacks what they bring. */
  private readonly failed = new Map<() => Promise<void>, boolean>();
  private failures = 0;
  private resolveClosed = () => {};
  private readonly closed = new Promise<void>((resolve) => {
    this.resolveClosed = resolve;
  });

  close(): void {
    this.isClosed = true;
    this.resolveClosed();
  }

  // rules take these two out of the form, so they keep it

  on = (fields: readonly (Field | Rows)[], run: () => unknown, when: FieldEvent = "input"): void => {
    for (const field of fields) this.listeners.set(field, [...(this.listeners.get(field) ?? []), { when, run }]);
  };

  task = (run: Run): Task => {
    let replace = () => {};
    let last: Promise<void> | undefined;
    const start = () => {
      // who saves the form doesn't wait for an answer that nobody needs
      replace();
      const replaced = new Promise<void>((resolve) => {
        replace = resolve;
      });
      this.failed.delete(start);
      last = this.attempt(run, replaced, start);
      this.track(last);
      return last;
    };
    return Object.assign(start, { ensureLoaded: () => (last && !this.failed.has(start) ? last : start()) });
  };

  onFieldEvent(field: Field | Rows, event: FieldEvent): void {
    // what could not be loaded is what people may want who choose the same again
    if (event === "same") for (const start of [...this.failed.keys()]) void start();
    for (const { when, run } of this.listeners.get(field) ?? []) if (when === event) this.track(run());
  }

  /** What has begun ends before the form is sent. */
  track(result: unknown): void {
    if (!(result instanceof Promise)) return;
    const ended: Promise<void> = result.catch(rethrowLater).then(() => void this.running.delete(ended));
    this.running.add(ended);
  }

  private async attempt(run: Run, replaced: Promise<void>, start: () => Promise<void>): Promise<void> {
    if (this.isClosed) return;
    try {
      await run(this.createAsk(replaced, () => this.failed.set(start, false)));
    } catch (error) {
      if (error instanceof LoadFailed) {
        this.failures += 1;
        this.failed.set(start, error.isMissing);
      }
      if (!(error instanceof RunCancelled)) rethrowLater(error);
    }
  }

  createAsk(replaced: Promise<void> = this.closed, failed = () => {}): Ask {
    let isReplaced = false;
    void replaced.then(() => {
      isReplaced = true;
    });
    return async (answer, errorKey, onFailure) => {
      const result = await Promise.race([answer, replaced]);
      if (!result || isReplaced || this.isClosed) throw new RunCancelled();
      if (result.bOk) return result.value;
      failed();
      const isAsBefore = onFailure?.() === true;
      if (!errorKey) throw new RunCancelled();
      showFailure(errorKey, result);
      throw new LoadFailed(!isAsBefore);
    };
  }

  /** Says whether all went well meanwhile. Nobody waits once the form has closed. */
  async whenDone(built: Promise<void>): Promise<boolean> {
    const { failures } = this;
    await Promise.race([built, this.closed]);
    // one may begin the next
    while (this.running.size > 0 && !this.isClosed) await Promise.race([Promise.all(this.running), this.closed]);
    return failures === this.failures;
  }

  /** Asks again for what could not be loaded. False while it is missing, which has been told then. */
  async retryFailed(): Promise<boolean> {
    for (const [start, isMissing] of [...this.failed]) {
      if (isMissing) await start();
      if (this.failed.get(start)) return false;
    }
    return true;
  }
}
