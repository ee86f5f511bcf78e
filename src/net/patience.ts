/** Breaks a request off in which nothing has moved for a while. */
export const patience = { milliseconds: 60_000 };

export class Watch {
  isOver = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly breakOff: () => void;

  constructor(breakOff: () => void) {
    this.breakOff = breakOff;
    this.moves();
  }

  moves = (): void => {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.isOver = true;
      this.breakOff();
    }, patience.milliseconds);
  };

  end(): void {
    clearTimeout(this.timer);
  }
}
