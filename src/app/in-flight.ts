import { pause } from "../core/pause.ts";

/** What must arrive whole: a request, a message or a file on its way. Whoever restarts the page waits for it. */
const running = new Set<Promise<unknown>>();

/** One thing often takes several requests: the next one follows soon after the answer to the last. */
const breath = 50;

let hear = (): void => {};

export const inFlight = {
  add<T>(work: Promise<T>): Promise<T> {
    running.add(work);
    const done = () => {
      running.delete(work);
      setTimeout(hear);
    };
    work.then(done, done);
    queueMicrotask(hear);
    return work;
  },

  /** `changed` is called when something has left, and again when its answer has been dealt with. */
  onChange(changed: () => void): void {
    hear = changed;
  },

  get isEmpty(): boolean {
    return running.size === 0;
  },

  /** Also what begins meanwhile; false when something is still on its way after that time. */
  async whenDone(patience: number): Promise<boolean> {
    const end = Date.now() + patience;
    while (running.size > 0) {
      const left = end - Date.now();
      if (left <= 0) return false;
      await Promise.race([Promise.allSettled([...running]).then(() => pause(breath)), pause(left)]);
    }
    return true;
  },
};
