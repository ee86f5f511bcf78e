/** Keeps pushed events until the user's page fetches them by long poll. */
import { setTimeout as sleep } from "node:timers/promises";
import type { CConfig } from "../src/core/config.ts";

interface PushedEvent {
  number: number;
  key: string;
  data: string;
  /** Session that doesn't get the event, because it caused it. */
  except?: string;
  /** Only in events about read messages: the time of the latest message that was read. */
  time?: string;
}

const maxEventsPerUser = 200;

export class Events {
  private last = 0;
  private readonly byUser = new Map<number, PushedEvent[]>();
  private readonly waiting = new Set<() => void>();
  /** True if a page is waiting for events. */
  get hasListeners(): boolean {
    return this.waiting.size > 0;
  }
  private stopped = false;

  get newest(): number {
    return this.last;
  }

  /** Sends an event to all sessions of a user, except one. */
  push(user: number, key: string, payload: string | CConfig, except?: string, time?: string): void {
    this.last += 1;
    const data = typeof payload === "string" ? payload : payload.SaveIni();
    const events = [...(this.byUser.get(user) ?? []), { number: this.last, key, data, except, time }];
    this.byUser.set(user, events.slice(-maxEventsPerUser));
    for (const wake of this.waiting) wake();
  }

  /**
   * Returns the events after `number`. If there are none, waits for the next one until the timeout. `limit` is true if older
   * events may have been dropped.
   */
  async after(
    user: number,
    number: number,
    timeout: number,
    session?: string,
  ): Promise<{ events: PushedEvent[]; last: number; limit: boolean }> {
    const until = Date.now() + timeout;
    // the page's number is from before a restart of the server: respond at once, so that it gets the current number
    const isFromBeforeRestart = number > this.last;
    const start = isFromBeforeRestart ? 0 : number;
    for (;;) {
      const all = this.byUser.get(user) ?? [];
      const newer = all.filter((event) => event.number > start);
      const events = newer.filter(({ except }) => !except || except !== session);
      if (events.length > 0 || isFromBeforeRestart || Date.now() >= until || this.stopped) {
        return { events, last: this.last, limit: newer.length === maxEventsPerUser };
      }
      await this.nextEvent(until - Date.now());
    }
  }

  stop(): void {
    this.stopped = true;
    for (const wake of this.waiting) wake();
  }

  private async nextEvent(timeout: number): Promise<void> {
    const abort = new AbortController();
    const wake = () => abort.abort();
    this.waiting.add(wake);
    await sleep(timeout, undefined, { signal: abort.signal }).catch(() => {});
    this.waiting.delete(wake);
  }
}
