/**
 * Task queues whose steps can send requests, for third-party modules. The next step finds the result in the queue's
 * variables.
 */
import { CConfig } from "../../core/config.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import { callServer, type ServerCallOptions } from "../../net/exchange.ts";
import { requestStateOf, showRequestState } from "./request-objects.ts";

/** Returns the queue's XMLHttpRequest, and creates it at the first call. */
export function GetXhrByTqTask(queue: CTaskQueue): XMLHttpRequest {
  const request = queue.GetVar<XMLHttpRequest>("xhr") ?? new XMLHttpRequest();
  queue.SetVar("xhr", request);
  return request;
}

export class RequestQueue extends CTaskQueue {
  Ajax(options: Partial<ServerCallOptions>): void {
    const { url } = options;
    if (!url) return;
    const request = GetXhrByTqTask(this);
    const controller = new AbortController();
    const { signal } = controller;
    showRequestState(request, { ...requestStateOf(1), abort: () => controller.abort() });
    void callServer({ ...options, url, signal }).then(({ bOk, stErrId, stErrMsg, cfgResult, reply }) => {
      if (signal.aborted) return;
      showRequestState(request, requestStateOf(4, reply));
      this.SetVar("nRetryWaitTime", 0);
      this.SetVar("bReqIsOk", bOk);
      if (bOk) {
        this.SetVar("cfgResult", cfgResult);
      } else {
        this.SetVar("stErrorId", stErrId);
        this.SetVar("stErrorInfo", stErrMsg);
      }
      this.GoNext();
    });
  }

  IsAjaxOk(): boolean {
    return this.GetVar("bReqIsOk") === true;
  }

  /** Stores whether the request has succeeded. */
  SetAjaxOk(bOk: boolean, bNewResult = true): void {
    this.SetVar("bReqIsOk", bOk);
    if (bNewResult) this.SetVar("cfgResult", new CConfig());
  }

  /** Returns the pause in ms before the next retry. It gets longer with each call. */
  GetRetryWaitTime(): number {
    const waitMs = Number(this.GetVar("nRetryWaitTime")) || 50;
    this.SetVar("nRetryWaitTime", waitMs < 100 ? 200 : waitMs < 1600 ? waitMs * 2 : 65535);
    return waitMs;
  }

  IsNeedRetry(): boolean {
    return Number(this.GetVar("nRetryWaitTime")) <= 1600;
  }

  AbortAjax(): void {
    this.GetVar<XMLHttpRequest>("xhr")?.abort();
    this.SetVar("xhr");
  }
}

export function addRequestFunctionsToTaskQueue(): void {
  const { constructor: _, ...requestFunctions } = Object.getOwnPropertyDescriptors(RequestQueue.prototype);
  Object.defineProperties(CTaskQueue.prototype, requestFunctions);
}
