import { CConfig } from "../core/config.ts";
import { guarded } from "../core/rethrow.ts";
import { CBaseModel } from "./base-model.ts";
import { exchange, pause } from "./exchange.ts";

export type LpEvent = [unused: string, payload: string];
type LpCallback = (event: LpEvent) => unknown;

const longestPause = 60_000;

/** Keeps one request waiting at the server and hands each pushed event to the callback of its key. */
export class CLpWaitMessageMgr extends CBaseModel {
  private readonly callbacks = new Map<string, LpCallback>();
  private readonly normalPass: (() => void)[] = [];
  private readonly upperLimit: (() => void)[] = [];
  private loop: AbortController | null = null;
  /** The last event that this page knows of. */
  last = "0";

  RegistLpCallback({ stKey, fnCallback }: { stKey: string; fnCallback: LpCallback }): void {
    this.callbacks.set(stKey, fnCallback);
  }

  RegistLpNormalCb(fn: () => void): void {
    this.normalPass.push(fn);
  }

  /** The server kept fewer events than came: lists must be read anew. */
  RegistUpLimitCb(fn: () => void): void {
    this.upperLimit.push(fn);
  }

  StartLpWaitMsg(): void {
    if (!this.loop) this.ReStartLpWaitMsg();
  }

  ReStartLpWaitMsg(): void {
    this.loop?.abort();
    this.loop = new AbortController();
    void this.wait(this.loop.signal);
  }

  private async wait(signal: AbortSignal): Promise<void> {
    let failures = 0;
    while (!signal.aborted) {
      const cfgSendData = new CConfig();
      cfgSendData.WriteQWord("", "Last", this.last);
      const url = "/KVB/LCore/Wait";
      const outcome = await exchange({ url, method: "POST", cfgSendData, bShowLoadMask: false, signal });
      if (signal.aborted) return;
      if (outcome.bOk) {
        failures = 0;
        this.take(outcome.cfgResult);
      } else {
        await pause(Math.min(1000 * 2 ** failures, longestPause));
        failures += 1;
      }
    }
  }

  private take(answer: CConfig): void {
    this.last = answer.ReadQWord("", "Last", this.last);
    const events = answer.ObtainSubkeyIfExist("Events");
    // one callback's exception must neither end the loop nor cost the others their event
    events.EnumSubkey((_, name) => {
      const event: LpEvent = ["", events.ReadString(name, "Data")];
      guarded(() => this.callbacks.get(events.ReadString(name, "Key"))?.(event));
    });
    const passes = answer.ReadBool("", "Limit") ? this.upperLimit : this.normalPass;
    for (const run of passes) guarded(run);
  }
}
