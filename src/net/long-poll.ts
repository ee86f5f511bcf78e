import { type RetryResult, retryUntilDone, waitForRetry } from "../app/retry.ts";
import { CConfig } from "../core/config.ts";
import { pause } from "../core/pause.ts";
import { runSafely } from "../core/rethrow.ts";
import { CBaseModel } from "./base-model.ts";
import { exchange } from "./exchange.ts";

/** A read mark also tells the time of the last message that was read. */
export type LpEvent = [unused: string, payload: string, upTo?: string];
type LpCallback = (event: LpEvent) => unknown;

const shortPause = 1000;
const halfAnHour = 1_800_000;

/** null when it cannot be read. `before` is the last event that was known. */
function read(answer: CConfig, before: string) {
  try {
    const events = answer.ObtainSubkeyIfExist("Events");
    const all = events.GetAllSubkeys(false).map((name) => {
      const event: LpEvent = ["", events.ReadString(name, "Data")];
      if (events.IsValueExist(name, "Time")) event.push(events.ReadQWord(name, "Time"));
      return { key: events.ReadString(name, "Key"), event };
    });
    const last = answer.ReadQWord("", "Last", before);
    return { all, last, isLimit: answer.ReadBool("", "Limit"), hasBegunAgain: BigInt(last) < BigInt(before) };
  } catch {
    return null;
  }
}

/** Keeps one request waiting at the server and hands each pushed event to the callback of its key. */
export class CLpWaitMessageMgr extends CBaseModel {
  private readonly callbacks = new Map<string, LpCallback>();
  private readonly normalPass: (() => void)[] = [];
  private readonly upperLimit: (() => void)[] = [];
  private loop: AbortController | null = null;
  /** The server may have started anew since its last answer: its numbers begin again then, and it has forgotten its events. */
  private isInDoubt = false;
  /** The last event that this page knows of. */
  last = "0";

  RegistLpCallback({ stKey, fnCallback }: { stKey: string; fnCallback: LpCallback }): void {
    this.callbacks.set(stKey, fnCallback);
  }

  RegistLpNormalCb(fn: () => void): void {
    this.normalPass.push(fn);
  }

  /** Events may have been lost: lists must be read anew. */
  RegistUpLimitCb(fn: () => void): void {
    this.upperLimit.push(fn);
  }

  refreshLists(): void {
    for (const run of this.upperLimit) runSafely(run);
  }

  StartLpWaitMsg(): void {
    if (!this.loop) this.ReStartLpWaitMsg();
  }

  ReStartLpWaitMsg(): void {
    if (this.loop) this.isInDoubt = true;
    this.loop?.abort();
    const loop = new AbortController();
    this.loop = loop;
    // browsers keep a page that was left, with its connections, and have only six for a host
    globalThis.addEventListener?.("pagehide", () => loop.abort(), { signal: loop.signal });
    void this.wait(loop.signal);
  }

  private async wait(signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      const isAnswered = await retryUntilDone(() => this.ask(signal));
      // without it nobody here hears of anything: even a refusal may pass
      if (!isAnswered) await waitForRetry(halfAnHour);
    }
  }

  private async ask(signal: AbortSignal): Promise<RetryResult> {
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
    const answer = outcome.bOk ? read(outcome.cfgResult, this.last) : null;
    if (!answer) {
      this.isInDoubt = true;
      return { bOk: false, isFinal: outcome.isFinal };
    }
    // who answers nothing new at once would be asked without end
    const isNew = answer.all.length > 0 && answer.last !== this.last;
    this.take(answer);
    if (!isNew && Date.now() - started < shortPause) await pause(shortPause);
    return { bOk: true };
  }

  private take({ all, last, isLimit, hasBegunAgain }: NonNullable<ReturnType<typeof read>>): void {
    const hasLost = isLimit || this.isInDoubt || hasBegunAgain;
    this.last = last;
    this.isInDoubt = false;
    // one callback's exception must neither end the loop nor cost the others their event
    for (const { key, event } of all) runSafely(() => this.callbacks.get(key)?.(event));
    if (hasLost) this.refreshLists();
    if (!isLimit) for (const run of this.normalPass) runSafely(run);
  }
}
