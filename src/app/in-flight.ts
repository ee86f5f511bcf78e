import { pause } from "../core/pause.ts";

/** Requests, messages and uploads that aren't finished. An automatic reload of the page waits for them. */
const unfinishedWork = new Set<Promise<unknown>>();

/** Grace period in ms: an operation may send its next request shortly after a response. */
const maxPauseBetweenRequestsMs = 50;

let notifyListener = (): void => {};

export const workInFlight = {
  add<T>(work: Promise<T>): Promise<T> {
    unfinishedWork.add(work);
    const removeWork = () => {
      unfinishedWork.delete(work);
      setTimeout(notifyListener);
    };
    work.then(removeWork, removeWork);
    queueMicrotask(notifyListener);
    return work;
  },

  /** Calls `listener` when an operation starts, and again when its result has been handled. */
  onChange(listener: () => void): void {
    notifyListener = listener;
  },

  get isEmpty(): boolean {
    return unfinishedWork.size === 0;
  },

  /** Waits until nothing is in flight. Returns false if this takes longer than `timeout` ms. */
  async waitUntilDone(timeout: number): Promise<boolean> {
    const deadline = Date.now() + timeout;
    while (unfinishedWork.size > 0) {
      const timeLeft = deadline - Date.now();
      if (timeLeft <= 0) return false;
      await Promise.race([
        Promise.allSettled([...unfinishedWork]).then(() => pause(maxPauseBetweenRequestsMs)),
        pause(timeLeft),
      ]);
    }
    return true;
  },
};
