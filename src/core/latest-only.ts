/** Answers come late: each counts only while nothing newer was asked for. */
export class LatestOnly {
  private readonly newest: { value: object };

  /** Who shows whether somebody still waits gives a cell that can be watched. */
  constructor(newest = { value: {} }) {
    this.newest = newest;
  }

  /** Nobody waits for what was asked for until now. */
  cancel = (): void => {
    this.newest.value = {};
  };

  /** The answer tells later whether nothing newer has come since; whoever takes one ends nobody else's. */
  peek = (): (() => boolean) => {
    const { value } = this.newest;
    return () => value === this.newest.value;
  };

  /** Taken when something is asked for; the answer tells later whether it is still wanted. */
  start = (): (() => boolean) => {
    this.cancel();
    return this.peek();
  };
}
