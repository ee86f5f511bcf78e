import { lpk } from "../app/lpk.ts";
import { screens } from "../app/screens.ts";
import { CConfig } from "../core/config.ts";
import { CTaskQueue as PlainQueue } from "../core/task-queue.ts";
import { type ExchangeOptions, exchange, pause } from "./exchange.ts";

/** A task queue whose steps can be requests: the outcome is in the queue's variables when the next step runs. */
export class CTaskQueue extends PlainQueue {
  private abort: AbortController | null = null;

  Ajax(options: Partial<ExchangeOptions>): void {
    const { url } = options;
    if (!url) return;
    this.abort = new AbortController();
    const { signal } = this.abort;
    exchange({ ...options, url, signal }).then((outcome) => {
      if (signal.aborted) return;
      this.SetVar("nRetryWaitTime", 0);
      this.SetVar("bReqIsOk", outcome.bOk);
      if (outcome.bOk) {
        this.SetVar("cfgResult", outcome.cfgResult);
      } else {
        this.SetVar("stErrorId", outcome.stErrId);
        this.SetVar("stErrorInfo", outcome.stErrMsg);
      }
      this.GoNext();
    });
  }

  IsAjaxOk(): boolean {
    return this.GetVar("bReqIsOk") === true;
  }

  SetAjaxOk(bOk: boolean, bNewResult = true): void {
    this.SetVar("bReqIsOk", bOk);
    if (bNewResult) this.SetVar("cfgResult", new CConfig());
  }

  /** For steps that repeat themselves: how long to wait before the next try, longer each time. */
  GetRetryWaitTime(): number {
    const wait = this.retryWait();
    this.SetVar("nRetryWaitTime", wait < 100 ? 200 : wait < 1600 ? wait * 2 : 65535);
    return wait;
  }

  IsNeedRetry = (): boolean => this.retryWait() <= 1600;

  private retryWait = (): number => Number(this.GetVar("nRetryWaitTime")) || 50;

  AbortAjax(): void {
    this.abort?.abort();
    this.abort = null;
  }
}

export interface BlockingResult {
  bReqIsOk: boolean;
  stErrorId: string;
  iReturnData: CConfig | string;
}

let hostRefused = false;

/** For look-ups that need their answer at once: await it. */
export async function SynAjax(options: {
  url: string;
  method?: string;
  contentType?: string;
  cfgSendData?: CConfig;
  iHeader?: Record<string, string>;
  bLoginInvoke?: boolean;
}): Promise<BlockingResult> {
  const { url, method = "POST", contentType, cfgSendData, iHeader, bLoginInvoke } = options;
  const ask = () =>
    exchange({
      url,
      method,
      contentType,
      cfgSendData,
      header: iHeader,
      bNeedDealWith401: !bLoginInvoke,
      bShowLoadMask: false,
    });
  let outcome = await ask();
  for (let tries = 1; outcome.reply?.status === 600 && tries < 4; tries += 1) {
    await pause(500);
    outcome = await ask();
  }
  if (outcome.bOk) return { bReqIsOk: true, stErrorId: "", iReturnData: outcome.cfgResult };
  if (outcome.reply?.status === 410) {
    tellHostRefused();
    return { bReqIsOk: false, stErrorId: "", iReturnData: "" };
  }
  const stErrorId = outcome.reply?.header("X-HelpID") ?? "";
  return { bReqIsOk: false, stErrorId, iReturnData: outcome.stErrMsg };
}

/** Once a page. */
export function tellHostRefused(text = lpk("Specified host does not providing RA VIV service")): void {
  if (!hostRefused) screens.alert(text);
  hostRefused = true;
}
