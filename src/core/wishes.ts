/** Answers come late: each counts only while nothing newer was asked for. */
export class Wishes {
  private steps = 0;

  /** Nobody waits for what was asked for until now. */
  goneOn = (): void => {
    this.steps += 1;
  };

  /** Taken when something is asked for; the answer tells later whether it is still wanted. */
  wish = (): (() => boolean) => {
    this.goneOn();
    const own = this.steps;
    return () => own === this.steps;
  };
}
