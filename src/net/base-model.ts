import { addAliases } from "../core/aliases.ts";
import type { CConfig } from "../core/config.ts";
import { CKeywordTree } from "../core/keyword-tree.ts";
import { BIT_MANAGE, BITS_READ, BITS_WRITE } from "../core/permissions.ts";
import { runSafely } from "../core/rethrow.ts";
import { callServer, type ServerCallOutcome } from "./exchange.ts";
import type { Reply } from "./transport.ts";

export type AjaxCallback = (
  this: unknown,
  bOk: boolean,
  stErrId: string,
  stErrMsg: string,
  cfgResult: CConfig,
) => unknown;

export interface AjaxOptions {
  stUrl: string;
  stMethod: string;
  cfgSendData?: CConfig;
  fnCallBack?: AjaxCallback | null;
  iCallbackScope?: unknown;
  bShowLoadMask?: boolean;
  /** Treats a lost session as a failure, instead of logging in again or opening the login page. */
  bLoginInvoke?: boolean;
  iHeader?: Record<string, string>;
}

/** Response with the members of an `XMLHttpRequest`, for third-party code. */
export const toXhrMembers = (reply: Reply | null) => ({
  readyState: reply ? 4 : 0,
  status: reply?.status ?? 0,
  responseText: reply?.text ?? "",
  getResponseHeader: (name: string): string | null => reply?.header(name) ?? null,
});

/** Base class of all managers of business data. It sends their requests, and checks the user's rights. */
export class CBaseModel {
  latestResponse = toXhrMembers(null); // third-party callbacks read it
  readonly BIT_MANAGE = BIT_MANAGE;
  readonly BITS_READ = BITS_READ;
  readonly BITS_WRITE = BITS_WRITE;
  protected userRights = new CKeywordTree<number>();

  /** Sends a request. Passes the result to `fnCallBack`, and also returns it. */
  async Ajax(options: AjaxOptions): Promise<ServerCallOutcome> {
    const { stUrl, stMethod, cfgSendData, fnCallBack, iCallbackScope, bShowLoadMask, bLoginInvoke, iHeader } = options;
    const outcome = await callServer({
      url: stUrl,
      method: stMethod,
      cfgSendData,
      header: iHeader,
      bShowLoadMask,
      bNeedDealWith401: !bLoginInvoke,
    });
    this.latestResponse = toXhrMembers(outcome.reply);
    const { bOk, stErrId, stErrMsg, cfgResult } = outcome;
    runSafely(() => fnCallBack?.call(iCallbackScope, bOk, stErrId, stErrMsg, cfgResult));
    return outcome;
  }

  HasPermission(stKey: string, nBits: number): boolean {
    return (nBits & (this.userRights.valueOfLongestMatch(stKey) ?? 0)) !== 0;
  }

  SetPermInfo(userRights: CKeywordTree<number>): void {
    this.userRights = userRights;
  }
}

addAliases(CBaseModel, { m_xhrReq: "latestResponse" });
