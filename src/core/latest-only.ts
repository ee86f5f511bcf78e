/**
 * Marks which of several overlapping requests is the latest: `const isLatest = requests.start()` before the request,
 * `if (!isLatest()) return` after it.
 */
export class LatestOnly {
  private readonly newest: { value: object };

  /** Pass a Vue ref to make the result of `isLatest()` reactive. */
  constructor(newest = { value: {} }) {
    this.newest = newest;
  }

  /** Makes all earlier requests outdated without starting a new one. */
  cancel = (): void => {
    this.newest.value = {};
  };

  /** Returns a check like `start()`, but doesn't make earlier requests outdated. */
  peek = (): (() => boolean) => {
    const { value } = this.newest;
    return () => value === this.newest.value;
  };

  /** Starts a request. The returned function is true as long as no later one has started. */
  start = (): (() => boolean) => {
    this.cancel();
    return this.peek();
  };
}
