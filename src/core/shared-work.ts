/** Runs `work` once and returns the same promise to all later calls. After a failure the next call runs it again. */
export function once<A extends unknown[], T>(work: (...args: A) => Promise<T>): (...args: A) => Promise<T> {
  let startedPromise: Promise<T> | undefined;
  return (...args) => {
    startedPromise ??= work(...args).catch((error) => {
      startedPromise = undefined;
      throw error;
    });
    return startedPromise;
  };
}

/** Concurrent calls share one running promise. */
export function shareInFlight<A extends unknown[], T>(work: (...args: A) => Promise<T>): (...args: A) => Promise<T> {
  let runningPromise: Promise<T> | undefined;
  return (...args) => {
    runningPromise ??= work(...args).finally(() => {
      runningPromise = undefined;
    });
    return runningPromise;
  };
}

/** Applies `once` or `shareInFlight` separately for each value of the first argument, such as an address. */
export function shareWorkPerKey<K, A extends unknown[], T>(
  wrap: typeof once | typeof shareInFlight,
  work: (name: K, ...args: A) => Promise<T>,
): (name: K, ...args: A) => Promise<T> {
  const sharedWorkByKey = new Map<K, typeof work>();
  return (name, ...args) => {
    const sharedWork = sharedWorkByKey.get(name) ?? wrap(work);
    sharedWorkByKey.set(name, sharedWork);
    return sharedWork(name, ...args);
  };
}

/** Returns a queue that runs async steps one after the other. A failed step doesn't stop the next ones. */
export function makeSerialQueue(): <T>(step: () => Promise<T>) => Promise<T> {
  let lastStep: Promise<unknown> = Promise.resolve();
  return async (step) => {
    const newStep = lastStep.then(step);
    lastStep = newStep.catch(() => {});
    return newStep;
  };
}
