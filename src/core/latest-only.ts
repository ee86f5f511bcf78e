/** True as long as no later request has started. */
type IsLatestRequest = () => boolean;

/**
 * Marks which of several overlapping requests is the latest: `const isLatest = requests.start()` before the request,
 * `if (!isLatest()) return` after it.
 */
export class LatestOnly {
  private readonly latestRequestMarker: { value: object };

  /** Pass a Vue ref to make the result of `isLatest()` reactive. */
  constructor(latestRequestMarker = { value: {} }) {
    this.latestRequestMarker = latestRequestMarker;
  }

  /** Makes all earlier requests outdated without starting a new one. */
  cancel = (): void => {
    this.latestRequestMarker.value = {};
  };

  /** Returns a check like `start()`, but doesn't make earlier requests outdated. */
  peek = (): IsLatestRequest => {
    const { value } = this.latestRequestMarker;
    return () => value === this.latestRequestMarker.value;
  };

  /** Call this before a request. Returns a function that is true as long as no later request has started. */
  start = (): IsLatestRequest => {
    this.cancel();
    return this.peek();
  };
}
