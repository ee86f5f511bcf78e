/** Runs `work` once and returns the same promise to all later calls. After a failure the next call runs it again. */
export function once<A extends unknown[], T>(work: (...args: A) => Promise<T>): (...args: A) => Promise<T> {
  let result: Promise<T> | undefined;
  return (...args) => {
    result ??= work(...args).catch((error) => {
      result = undefined;
      throw error;
    });
    return result;
  };
}

/** Concurrent calls share one running promise. */
export function shareInFlight<A extends unknown[], T>(work: (...args: A) => Promise<T>): (...args: A) => Promise<T> {
  let running: Promise<T> | undefined;
  return (...args) => {
    running ??= work(...args).finally(() => {
      running = undefined;
    });
    return running;
  };
}

/** Applies `once` or `shareInFlight` separately for each value of the first argument, such as an address. */
export function perKey<K, A extends unknown[], T>(
  wrap: typeof once | typeof shareInFlight,
  work: (name: K, ...args: A) => Promise<T>,
): (name: K, ...args: A) => Promise<T> {
  const works = new Map<K, typeof work>();
  return (name, ...args) => {
    const wrapped = works.get(name) ?? wrap(work);
    works.set(name, wrapped);
    return wrapped(name, ...args);
  };
}

/** Returns a queue that runs async steps one after the other. A failed step doesn't stop the next ones. */
export function serialQueue(): <T>(step: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return async (step) => {
    const done = last.then(step);
    last = done.catch(() => {});
    return done;
  };
}
