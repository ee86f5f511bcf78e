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

  cancel = (): void => {
    // makes all earlier requests outdated without starting a new one
    this.latestRequestMarker.value = {};
  };

  peek = (): IsLatestRequest => {
    // returns a check like `start()`, but doesn't make earlier requests outdated
    const { value } = this.latestRequestMarker;
    return () => value === this.latestRequestMarker.value;
  };

  start = (): IsLatestRequest => {
    // call this before a request. The returned function is true as long as no later one has started
    this.cancel();
    return this.peek();
  };
}
