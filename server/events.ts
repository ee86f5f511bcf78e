/** Keeps pushed events until the user's page fetches them by long poll. */
import { setTimeout as sleep } from "node:timers/promises";
import type { CConfig } from "../src/core/config.ts";

interface PushedEvent {
  number: number;
  type: string;
  data: string;
  /** Session that doesn't get the event, because it caused it. */
  exceptSession?: string;
  /** Only in events about read messages: the time of the latest message that was read. */
  time?: string;
}

const maxEventsPerUser = 200;

export class EventQueue {
  private lastEventNumber = 0;
  private readonly eventsByUser = new Map<number, PushedEvent[]>();
  private readonly listeners = new Set<() => void>();
  /** True if a page is waiting for events. */
  get hasListeners(): boolean {
    return this.listeners.size > 0;
  }
  private isStopped = false;

  get latestNumber(): number {
    return this.lastEventNumber;
  }

  /** Sends an event to all sessions of a user, except one. */
  push(userId: number, type: string, payload: string | CConfig, exceptSession?: string, time?: string): void {
    this.lastEventNumber += 1;
    const payloadText = typeof payload === "string" ? payload : payload.toIni();
    const event: PushedEvent = { number: this.lastEventNumber, type, data: payloadText, exceptSession, time };
    this.eventsByUser.set(userId, [...(this.eventsByUser.get(userId) ?? []), event].slice(-maxEventsPerUser));
    for (const listener of this.listeners) listener();
  }

  /**
   * Returns the events after `afterNumber`. If there are none, waits for the next one until the timeout. `mayLackEvents`
   * is true if older events may have been dropped.
   */
  async waitForEvents(
    userId: number,
    afterNumber: number,
    timeoutMs: number,
    session?: string,
  ): Promise<{ events: PushedEvent[]; lastNumber: number; mayLackEvents: boolean }> {
    const deadline = Date.now() + timeoutMs;
    // the page's number is from before a restart of the server: respond at once, so that it gets the current number
    const wasServerRestarted = afterNumber > this.lastEventNumber;
    const lastSeenNumber = wasServerRestarted ? 0 : afterNumber;
    for (;;) {
      const userEvents = this.eventsByUser.get(userId) ?? [];
      const newerEvents = userEvents.filter((event) => event.number > lastSeenNumber);
      const events = newerEvents.filter(({ exceptSession }) => !exceptSession || exceptSession !== session);
      if (events.length > 0 || wasServerRestarted || Date.now() >= deadline || this.isStopped) {
        return { events, lastNumber: this.lastEventNumber, mayLackEvents: newerEvents.length === maxEventsPerUser };
      }
      await this.waitForNextEvent(deadline - Date.now());
    }
  }

  stop(): void {
    this.isStopped = true;
    for (const listener of this.listeners) listener();
  }

  private async waitForNextEvent(timeoutMs: number): Promise<void> {
    const abortController = new AbortController();
    const stopWaiting = () => abortController.abort();
    this.listeners.add(stopWaiting);
    await sleep(timeoutMs, undefined, { signal: abortController.signal }).catch(() => {});
    this.listeners.delete(stopWaiting);
  }
}
