/** Work that several ask for at about the same time. */

/** Done once, for all who ever ask; after a failure the next one begins anew. */
export function once<A extends unknown[], T>(work: (...given: A) => Promise<T>): (...given: A) => Promise<T> {
  let result: Promise<T> | undefined;
  return (...given) => {
    result ??= work(...given).catch((error) => {
      result = undefined;
      throw error;
    });
    return result;
  };
}

/** Whoever asks while the answer is on its way gets the same one. */
export function shareInFlight<A extends unknown[], T>(work: (...given: A) => Promise<T>): (...given: A) => Promise<T> {
  let running: Promise<T> | undefined;
  return (...given) => {
    running ??= work(...given).finally(() => {
      running = undefined;
    });
    return running;
  };
}

/** `once` or `shared` for many things, each by itself: its name is what is given first. */
export function perKey<K, A extends unknown[], T>(
  how: typeof once | typeof shareInFlight,
  work: (name: K, ...given: A) => Promise<T>,
): (name: K, ...given: A) => Promise<T> {
  const works = new Map<K, typeof work>();
  return (name, ...given) => {
    const own = works.get(name) ?? how(work);
    works.set(name, own);
    return own(name, ...given);
  };
}

/**
 * For steps that must not overlap: each waits for the end of the one before, well or not. An exception that nobody takes
 * goes to the page's error handler.
 */
export function serialQueue(): <T>(step: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return async (step) => {
    const done = last.then(step);
    last = done.catch(() => {});
    return done;
  };
}
