import { type RetryResult, retryUntilDone, waitForRetry } from "../app/retry.ts";
import { CConfig } from "../core/config.ts";
import { pause } from "../core/pause.ts";
import { runSafely } from "../core/rethrow.ts";
import { CBaseModel } from "./base-model.ts";
import { exchange } from "./exchange.ts";

/** `upTo` is the time of the last read message, in events that mark messages as read. */
export type LpEvent = [unused: string, payload: string, upTo?: string];
type LpCallback = (event: LpEvent) => unknown;

/** In ms. */
const [minInterval, refusalDelay] = [1000, 1_800_000];

/** Returns null for an invalid response. `before` is the number of the last known event. */
function read(response: CConfig, before: string) {
  try {
    const events = response.ObtainSubkeyIfExist("Events");
    const all = events.GetAllSubkeys(false).map((name) => {
      const event: LpEvent = ["", events.ReadString(name, "Data")];
      if (events.IsValueExist(name, "Time")) event.push(events.ReadQWord(name, "Time"));
      return { key: events.ReadString(name, "Key"), event };
    });
    const last = response.ReadQWord("", "Last", before);
    return { all, last, isLimit: response.ReadBool("", "Limit"), hasRestarted: BigInt(last) < BigInt(before) };
  } catch {
    return null;
  }
}

/** Long poll: the server responds as soon as there are events. Each event is passed to the callback of its key. */
export class CLpWaitMessageMgr extends CBaseModel {
  private readonly callbacks = new Map<string, LpCallback>();
  private readonly responseListeners: (() => void)[] = [];
  private readonly lostEventsListeners: (() => void)[] = [];
  private loop: AbortController | null = null;
  /** Set after a failure: the server may have restarted, and lost events. */
  private mayHaveLostEvents = false;
  /** Number of the last received event. */
  last = "0";

  RegistLpCallback({ stKey, fnCallback }: { stKey: string; fnCallback: LpCallback }): void {
    this.callbacks.set(stKey, fnCallback);
  }

  RegistLpNormalCb(fn: () => void): void {
    this.responseListeners.push(fn);
  }

  /** Calls `fn` when events may have been lost, so that lists must be loaded again. */
  RegistUpLimitCb(fn: () => void): void {
    this.lostEventsListeners.push(fn);
  }

  refreshLists(): void {
    for (const run of this.lostEventsListeners) runSafely(run);
  }

  StartLpWaitMsg(): void {
    if (!this.loop) this.ReStartLpWaitMsg();
  }

  ReStartLpWaitMsg(): void {
    if (this.loop) this.mayHaveLostEvents = true;
    this.loop?.abort();
    const loop = new AbortController();
    this.loop = loop;
    // a page in the back/forward cache would keep its connection, but browsers open only six to a server
    globalThis.addEventListener?.("pagehide", () => loop.abort(), { signal: loop.signal });
    void this.wait(loop.signal);
  }

  private async wait(signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      const hasSucceeded = await retryUntilDone(() => this.request(signal));
      // the page shows no changes without the long poll, so try again even after a refusal
      if (!hasSucceeded) await waitForRetry(refusalDelay);
    }
  }

  private async request(signal: AbortSignal): Promise<RetryResult> {
    const cfgSendData = new CConfig();
    cfgSendData.WriteQWord("", "Last", this.last);
    const url = "/KVB/LCore/Wait";
    const started = Date.now();
    const outcome = await exchange({
      url,
      method: "POST",
      cfgSendData,
      bShowLoadMask: false,
      signal,
      isLongPoll: true,
    });
    if (signal.aborted) return { bOk: true };
    const news = outcome.bOk ? read(outcome.cfgResult, this.last) : null;
    if (!news) {
      this.mayHaveLostEvents = true;
      return { bOk: false, isFinal: outcome.isFinal };
    }
    // prevents a busy loop when the server answers immediately without new events
    const isNew = news.all.length > 0 && news.last !== this.last;
    this.handleEvents(news);
    if (!isNew && Date.now() - started < minInterval) await pause(minInterval);
    return { bOk: true };
  }

  private handleEvents({ all, last, isLimit, hasRestarted }: NonNullable<ReturnType<typeof read>>): void {
    const hasLostEvents = isLimit || this.mayHaveLostEvents || hasRestarted;
    this.last = last;
    this.mayHaveLostEvents = false;
    for (const { key, event } of all) runSafely(() => this.callbacks.get(key)?.(event));
    if (hasLostEvents) this.refreshLists();
    if (!isLimit) for (const run of this.responseListeners) runSafely(run);
  }
}
