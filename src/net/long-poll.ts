import { type RetryResult, retryUntilDone, waitForRetry } from "../app/retry.ts";
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { pause } from "../core/pause.ts";
import { runSafely } from "../core/rethrow.ts";
import { CBaseModel } from "./base-model.ts";
import { callServer } from "./exchange.ts";

/** `upTo` is the time of the last read message, in events that mark messages as read. */
export type PushedEvent = [unused: string, payload: string, upTo?: string];
type EventCallback = (event: PushedEvent) => unknown;

/** In ms. */
const [minIntervalMs, refusalDelayMs] = [1000, 1_800_000];

/** Returns null for an invalid response. `lastKnownNumber` belongs to the last known event. */
function readEvents(response: CConfig, lastKnownNumber: string) {
  try {
    const eventsTree = response.getSubkeyOrEmpty("Events");
    const events = eventsTree.listSubkeyNames(false).map((name) => {
      const event: PushedEvent = ["", eventsTree.ReadString(name, "Data")];
      if (eventsTree.IsValueExist(name, "Time")) event.push(eventsTree.ReadQWord(name, "Time"));
      return { key: eventsTree.ReadString(name, "Key"), event };
    });
    const lastEventNumber = response.ReadQWord("", "Last", lastKnownNumber);
    return {
      events,
      lastEventNumber,
      isLimit: response.ReadBool("", "Limit"),
      hasRestarted: BigInt(lastEventNumber) < BigInt(lastKnownNumber),
    };
  } catch {
    return null;
  }
}

/** Long poll: the server responds as soon as there are events. Each event is passed to the callback of its key. */
export class CLpWaitMessageMgr extends CBaseModel {
  private readonly eventCallbacks = new Map<string, EventCallback>();
  /** Third-party code may also follow the client's own events. */
  private readonly thirdPartyEventCallbacks = new Map<string, EventCallback>();
  private readonly responseListeners: (() => void)[] = [];
  private readonly lostEventsListeners: (() => void)[] = [];
  private pollAbortController: AbortController | null = null;
  /** Set after a failure: the server may have restarted, and lost events. */
  private mayHaveLostEvents = false;
  /** Number of the last received event. */
  lastEventNumber = "0";

  setEventCallback({ stKey, fnCallback }: { stKey: string; fnCallback: EventCallback }): void {
    this.eventCallbacks.set(stKey, fnCallback);
  }

  RegistLpCallback({ stKey, fnCallback }: { stKey: string; fnCallback: EventCallback }): void {
    this.thirdPartyEventCallbacks.set(stKey, fnCallback);
  }

  addResponseListener(fn: () => void): void {
    this.responseListeners.push(fn);
  }

  /** Calls `fn` when events may have been lost, so that lists must be loaded again. */
  addLostEventsListener(fn: () => void): void {
    this.lostEventsListeners.push(fn);
  }

  notifyLostEventsListeners(): void {
    for (const listener of this.lostEventsListeners) runSafely(listener);
  }

  startLongPoll(): void {
    if (!this.pollAbortController) this.restartLongPoll();
  }

  restartLongPoll(): void {
    if (this.pollAbortController) this.mayHaveLostEvents = true;
    this.pollAbortController?.abort();
    const pollAbortController = new AbortController();
    this.pollAbortController = pollAbortController;
    // a page in the back/forward cache would keep its connection, but browsers open only six to a server
    globalThis.addEventListener?.("pagehide", () => pollAbortController.abort(), {
      signal: pollAbortController.signal,
    });
    void this.pollUntilAborted(pollAbortController.signal);
  }

  private async pollUntilAborted(signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      const hasSucceeded = await retryUntilDone(() => this.requestEvents(signal));
      // the page shows no changes without the long poll, so try again even after a refusal
      if (!hasSucceeded) await waitForRetry(refusalDelayMs);
    }
  }

  private async requestEvents(signal: AbortSignal): Promise<RetryResult> {
    const cfgSendData = new CConfig();
    cfgSendData.WriteQWord("", "Last", this.lastEventNumber);
    const url = "/KVB/LCore/Wait";
    const startTime = Date.now();
    const outcome = await callServer({
      url,
      method: "POST",
      cfgSendData,
      bShowLoadMask: false,
      signal,
      isLongPoll: true,
    });
    if (signal.aborted) return { bOk: true };
    const pollResult = outcome.bOk ? readEvents(outcome.cfgResult, this.lastEventNumber) : null;
    if (!pollResult) {
      this.mayHaveLostEvents = true;
      return { bOk: false, isFinal: outcome.isFinal };
    }
    // prevents a busy loop when the server answers immediately without new events
    const hasNewEvents = pollResult.events.length > 0 && pollResult.lastEventNumber !== this.lastEventNumber;
    this.handleEvents(pollResult);
    if (!hasNewEvents && Date.now() - startTime < minIntervalMs) await pause(minIntervalMs);
    return { bOk: true };
  }

  private handleEvents({
    events,
    lastEventNumber,
    isLimit,
    hasRestarted,
  }: NonNullable<ReturnType<typeof readEvents>>): void {
    const hasLostEvents = isLimit || this.mayHaveLostEvents || hasRestarted;
    this.lastEventNumber = lastEventNumber;
    this.mayHaveLostEvents = false;
    for (const { key, event } of events)
      for (const callbacks of [this.eventCallbacks, this.thirdPartyEventCallbacks])
        runSafely(() => callbacks.get(key)?.(event));
    if (hasLostEvents) this.notifyLostEventsListeners();
    if (!isLimit) for (const listener of this.responseListeners) runSafely(listener);
  }
}

addAliases(CLpWaitMessageMgr, {
  RegistLpNormalCb: "addResponseListener",
  RegistUpLimitCb: "addLostEventsListener",
  StartLpWaitMsg: "startLongPoll",
  ReStartLpWaitMsg: "restartLongPoll",
});
