/** Pushed events wait here until the user's page asks for them. */
import { setTimeout as sleep } from "node:timers/promises";
import type { CConfig } from "../src/core/config.ts";

interface PushedEvent {
  number: number;
  key: string;
  data: string;
  /** The session that caused it knows already. */
  except?: string;
  /** Of the last message that was read. */
  time?: string;
}

const kept = 200;

export class Events {
  private last = 0;
  private readonly byUser = new Map<number, PushedEvent[]>();
  private readonly waiting = new Set<() => void>();
  /** Some page is waiting for events: what is pushed now reaches it as news. */
  get hasListeners(): boolean {
    return this.waiting.size > 0;
  }
  private stopped = false;

  get newest(): number {
    return this.last;
  }

  /** To all sessions of a user, but for the one that caused it. */
  push(user: number, key: string, payload: string | CConfig, except?: string, time?: string): void {
    this.last += 1;
    const data = typeof payload === "string" ? payload : payload.SaveIni();
    const events = [...(this.byUser.get(user) ?? []), { number: this.last, key, data, except, time }];
    this.byUser.set(user, events.slice(-kept));
    for (const wake of this.waiting) wake();
  }

  /** Events after a number; waits for the first one. `limit`: older ones have been dropped. */
  async after(
    user: number,
    number: number,
    patience: number,
    session?: string,
  ): Promise<{ events: PushedEvent[]; last: number; limit: boolean }> {
    const until = Date.now() + patience;
    // a page that outlived a restart of the server knows numbers that are still to come: it has to learn that at once
    const isFromBefore = number > this.last;
    const start = isFromBefore ? 0 : number;
    for (;;) {
      const all = this.byUser.get(user) ?? [];
      const newer = all.filter((event) => event.number > start);
      const events = newer.filter(({ except }) => !except || except !== session);
      if (events.length > 0 || isFromBefore || Date.now() >= until || this.stopped) {
        return { events, last: this.last, limit: newer.length === kept };
      }
      await this.change(until - Date.now());
    }
  }

  stop(): void {
    this.stopped = true;
    for (const wake of this.waiting) wake();
  }

  private async change(patience: number): Promise<void> {
    const abort = new AbortController();
    const wake = () => abort.abort();
    this.waiting.add(wake);
    await sleep(patience, undefined, { signal: abort.signal }).catch(() => {});
    this.waiting.delete(wake);
  }
}
