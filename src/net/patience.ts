/** How long nothing may move in a request. */
export const patience = {
  milliseconds: 60_000,
  /** With or without news the server answers a waiting request within 50 seconds: after that its connection is dead. */
  waiting: 65_000,
};

/** Breaks a request off in which nothing has moved for that long. */
export class Watch {
  isOver = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly breakOff: () => void;
  private readonly longest: number;

  constructor(breakOff: () => void, longest = patience.milliseconds) {
    this.breakOff = breakOff;
    this.longest = longest;
    this.moves();
  }

  moves = (): void => {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.isOver = true;
      this.breakOff();
    }, this.longest);
  };

  end(): void {
    clearTimeout(this.timer);
  }
}
