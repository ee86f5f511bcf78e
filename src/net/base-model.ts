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
  keepalive?: boolean;
  /** Treats a lost session as a failure, instead of logging in again or opening the login page. */
  bLoginInvoke?: boolean;
  iHeader?: Record<string, string>;
}

/** Called when a manager sends a request (`readyState` is 1), and when that has ended (4). */
type RequestStateListener = (manager: CBaseModel, readyState: 1 | 4, reply?: Reply | null) => void;
let onRequestStateChange: RequestStateListener = () => {};
/** Third-party code reads the state of requests, so its globals set this listener. */
export const setRequestStateListener = (listener: RequestStateListener): void => {
  onRequestStateChange = listener;
};

/** Base class of all managers of business data. It sends their requests, and checks the user's rights. */
export class CBaseModel {
  readonly BIT_MANAGE = BIT_MANAGE;
  readonly BITS_READ = BITS_READ;
  readonly BITS_WRITE = BITS_WRITE;
  userRights = new CKeywordTree<number>();

  /** Sends a request. Passes the result to `fnCallBack`, and also returns it. */
  async Ajax(options: AjaxOptions): Promise<ServerCallOutcome> {
    const { stUrl, stMethod, cfgSendData, fnCallBack, iCallbackScope, bLoginInvoke, iHeader } = options;
    onRequestStateChange(this, 1);
    const outcome = await callServer({
      url: stUrl,
      method: stMethod,
      cfgSendData,
      header: iHeader,
      bShowLoadMask: options.bShowLoadMask,
      keepalive: options.keepalive,
      bNeedDealWith401: !bLoginInvoke,
    });
    onRequestStateChange(this, 4, outcome.reply);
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

addAliases(CBaseModel, { tblVR: "userRights", m_tblVR: "userRights" });
