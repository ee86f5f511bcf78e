import { pause } from "../core/pause.ts";

/** Requests, messages and uploads that aren't finished. An automatic reload of the page waits for them. */
const running = new Set<Promise<unknown>>();

/** Grace period in ms: an operation may send its next request shortly after a response. */
const gracePeriod = 50;

let notify = (): void => {};

export const inFlight = {
  add<T>(work: Promise<T>): Promise<T> {
    running.add(work);
    const done = () => {
      running.delete(work);
      setTimeout(notify);
    };
    work.then(done, done);
    queueMicrotask(notify);
    return work;
  },

  /** Calls `changed` when an operation starts, and again when its result has been handled. */
  onChange(changed: () => void): void {
    notify = changed;
  },

  get isEmpty(): boolean {
    return running.size === 0;
  },

  /** Waits until nothing is in flight. Returns false if this takes longer than `timeout` ms. */
  async whenDone(timeout: number): Promise<boolean> {
    const end = Date.now() + timeout;
    while (running.size > 0) {
      const timeLeft = end - Date.now();
      if (timeLeft <= 0) return false;
      await Promise.race([Promise.allSettled([...running]).then(() => pause(gracePeriod)), pause(timeLeft)]);
    }
    return true;
  },
};
