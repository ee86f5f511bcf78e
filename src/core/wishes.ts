/** Answers come late: each counts only while nothing newer was asked for. */
export class Wishes {
  private newest = {};

  /** Nobody waits for what was asked for until now. */
  goneOn = (): void => {
    this.newest = {};
  };

  /** The answer tells later whether nothing newer has come since; whoever takes one ends nobody else's. */
  current = (): (() => boolean) => {
    const { newest } = this;
    return () => newest === this.newest;
  };

  /** Taken when something is asked for; the answer tells later whether it is still wanted. */
  wish = (): (() => boolean) => {
    this.goneOn();
    return this.current();
  };
}
