/** What goes wrong on purpose, for tests. */
export interface Fault {
  /** The beginning of the path; every path without it. */
  path?: string;
  /** How many requests it meets; 1 when not given. */
  times?: number;
  status?: number;
  helpId?: string;
  body?: string;
  /** Milliseconds that the answer is late. */
  delay?: number;
  /** The answer waits for it. */
  until?: Promise<unknown>;
  /** No answer at all: the connection breaks. */
  silent?: boolean;
  /** No answer either, but the connection stays. */
  never?: boolean;
  /** The request is carried out and only its answer is lost. */
  afterwards?: boolean;
}

export class Faults {
  private waiting: Fault[] = [];

  add(fault: Fault): void {
    this.waiting.push({ times: 1, ...fault });
  }

  clear(): void {
    this.waiting = [];
  }

  take(path: string): Fault | undefined {
    const fault = this.waiting.find((one) => path.startsWith(one.path ?? "") && one.times! > 0);
    if (fault) fault.times! -= 1;
    return fault;
  }
}
