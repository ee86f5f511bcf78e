/** Reports an error to the page's global error handler instead of the caller. */
export function rethrowLater(error: unknown): void {
  setTimeout(() => {
    throw error;
  });
}

/** Runs a callback; reports its exception and returns undefined instead of throwing. */
export function runSafely<T>(run: () => T): T | undefined {
  try {
    return run();
  } catch (error) {
    rethrowLater(error);
    return undefined;
  }
}
