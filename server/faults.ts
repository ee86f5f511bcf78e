/** Failures that tests cause on purpose. */
export interface SimulatedFault {
  /** Only requests whose paths begin with this fail. By default, all do. */
  path?: string;
  /** Number of requests that fail; 1 by default. */
  times?: number;
  status?: number;
  errorId?: string;
  body?: string;
  /** Delay of the response in ms. */
  delayMs?: number;
  /** The response waits for this promise. */
  responseBlocker?: Promise<unknown>;
  /** Closes the connection without a response. */
  closesConnection?: boolean;
  /** Sends no response and keeps the connection open. */
  staysUnanswered?: boolean;
  /** Executes the request first, so that only its response is lost. */
  isExecutedFirst?: boolean;
}

export class SimulatedFaults {
  private faults: SimulatedFault[] = [];

  add(fault: SimulatedFault): void {
    this.faults.push({ times: 1, ...fault });
  }

  clear(): void {
    this.faults = [];
  }

  takeFault(path: string): SimulatedFault | undefined {
    const fault = this.faults.find((one) => path.startsWith(one.path ?? "") && one.times! > 0);
    if (fault) fault.times! -= 1;
    return fault;
  }
}
