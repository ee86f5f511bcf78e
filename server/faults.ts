/** Failures that tests cause on purpose. */
export interface Fault {
  /** Only requests whose paths begin with this fail. By default, all do. */
  path?: string;
  /** Number of requests that fail; 1 by default. */
  times?: number;
  status?: number;
  helpId?: string;
  body?: string;
  /** Delay of the response in ms. */
  delay?: number;
  /** The response waits for this promise. */
  until?: Promise<unknown>;
  /** Closes the connection without a response. */
  silent?: boolean;
  /** Sends no response and keeps the connection open. */
  never?: boolean;
  /** Executes the request first, so that only its response is lost. */
  afterwards?: boolean;
}

export class Faults {
  private faults: Fault[] = [];

  add(fault: Fault): void {
    this.faults.push({ times: 1, ...fault });
  }

  clear(): void {
    this.faults = [];
  }

  take(path: string): Fault | undefined {
    const fault = this.faults.find((one) => path.startsWith(one.path ?? "") && one.times! > 0);
    if (fault) fault.times! -= 1;
    return fault;
  }
}
