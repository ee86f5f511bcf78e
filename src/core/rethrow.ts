/** An exception of somebody's callback goes to the page's error handler, not to who called it. */
export function rethrowLater(error: unknown): void {
  setTimeout(() => {
    throw error;
  });
}

export function runSafely<T>(run: () => T): T | undefined {
  try {
    return run();
  } catch (error) {
    rethrowLater(error);
    return undefined;
  }
}
