/**
 * Requests whose body and response are config trees. Retries or logs in again if the server's status code asks for it.
 */
import { environment, makeCacheBustingQuery, serverUrl } from "../app/address.ts";
import { GetLocale } from "../app/locale.ts";
import { pageUi, withLoadMask } from "../app/page-ui.ts";
import { isPageStarting, timeoutErrorId } from "../app/reply.ts";
import { CConfig } from "../core/config.ts";
import { pause } from "../core/pause.ts";
import { MIMETYPE } from "./content-types.ts";
import { findProxyErrorId } from "./proxy-page.ts";
import { makeSameSessionCheck, relogin } from "./session.ts";
import {
  type Reply,
  type ServerRequest,
  send,
  sendWithRetry,
  type Transport,
  timeoutReply,
  trackInFlight,
} from "./transport.ts";

export interface ServerCallOptions {
  url: string;
  method?: string;
  header?: Record<string, string>;
  contentType?: string;
  cfgSendData?: CConfig;
  bShowLoadMask?: boolean;
  /** If true, the request continues even if its page is closed. */
  keepalive?: boolean;
  /** false treats a lost session as a failure, instead of logging in again. */
  bNeedDealWith401?: boolean;
  signal?: AbortSignal;
  /** True if the server responds only when there is news. */
  isLongPoll?: boolean;
}

export interface ServerCallOutcome {
  bOk: boolean;
  stErrId: string;
  stErrMsg: string;
  /** The server has refused: a retry would give the same result. */
  isFinal?: boolean;
  /** The response; empty after a failure. */
  cfgResult: CConfig;
  reply: Reply | null;
}

/** In ms. */
const retryDelaysMs = [50, 200, 400, 800, 1600];

export function bodyOf({ contentType = MIMETYPE.INI, cfgSendData }: Partial<ServerCallOptions>): string | undefined {
  if (!cfgSendData) return undefined;
  if (contentType === MIMETYPE.JSON) return cfgSendData.toJson();
  return contentType === MIMETYPE.INI ? cfgSendData.toIni() : "";
}

function headersOf({ contentType = MIMETYPE.INI, header }: ServerCallOptions): Record<string, string> {
  const headers: Record<string, string> = {
    "Content-Type": contentType,
    Accept: MIMETYPE.INI,
    "X-Locale": GetLocale(),
  };
  if (environment.temporarySessionId) headers["X-TMPSID"] = environment.temporarySessionId;
  // compare in lower case, because header names aren't case-sensitive
  const givenHeaderNames = new Set(Object.keys(header ?? {}).map((name) => name.toLowerCase()));
  const defaultHeaders = Object.entries(headers).filter(([name]) => !givenHeaderNames.has(name.toLowerCase()));
  return { ...Object.fromEntries(defaultHeaders), ...header };
}

/** Status codes after which a retry may succeed: timeout, too early, too many requests. */
const retryableStatuses = [408, 425, 429];
/** A 4xx without X-HelpID comes from a proxy, for example while the server restarts, so it may be retried. */
const isRefusal = ({ status, header }: Reply): boolean =>
  header("X-HelpID") !== null && status >= 400 && status < 500 && !retryableStatuses.includes(status);

function makeFailure(stErrId: string, stErrMsg: string, reply: Reply | null = null): ServerCallOutcome {
  return { bOk: false, stErrId, stErrMsg, cfgResult: new CConfig(), reply };
}

export function outcomeOf(reply: Reply): ServerCallOutcome {
  if (reply === timeoutReply) return makeFailure(timeoutErrorId, "", reply);
  const proxyErrorId = findProxyErrorId(reply);
  if (proxyErrorId) return makeFailure(proxyErrorId, "", reply);
  const errorId = reply.header("X-HelpID") ?? "err.network";
  if (reply.status !== 200) return { ...makeFailure(errorId, reply.text, reply), isFinal: isRefusal(reply) };
  try {
    const cfgResult = new CConfig();
    cfgResult.fillFromIni(reply.text);
    return { bOk: true, stErrId: "", stErrMsg: "", cfgResult, reply };
  } catch (error) {
    return makeFailure(errorId, String(error), reply);
  }
}

/** Opens the login page. Never resolves, so that callers do nothing more on this page. */
function leaveForLogin(): Promise<never> {
  pageUi.handleSessionEnd();
  return new Promise(() => {});
}

/** While the page starts, GET requests without a response are sent again early, because the user waits for them. */
const sendWithRetryWhileStarting: Transport = (request) =>
  request.method === "GET" && isPageStarting() ? sendWithRetry(request) : send(request);

/** Retries while the server is busy (status 600). */
export async function sendWithBusyRetry(request: ServerRequest): Promise<Reply> {
  for (let retryCount = 0; ; retryCount += 1) {
    const reply = await sendWithRetryWhileStarting(request);
    if (reply.status !== 600 || retryCount === retryDelaysMs.length) return reply;
    await trackInFlight(request, pause(retryDelaysMs[retryCount]!));
  }
}

/** If the session is lost, the phone app logs in again and repeats the request. A browser opens the login page. */
export async function sendInSession(makeRequest: () => ServerRequest): Promise<Reply> {
  for (let loginCount = 0; ; loginCount += 1) {
    const isSameSession = makeSameSessionCheck();
    const request = makeRequest();
    const reply = await sendWithBusyRetry(request);
    if (reply.status !== 401) return reply;
    if (!environment.isNative) return leaveForLogin();
    // give up: each login has succeeded, but the server still refuses the session
    if (loginCount === retryDelaysMs.length) return reply;
    if (!(await trackInFlight(request, relogin(isSameSession)))) return leaveForLogin();
    await trackInFlight(request, pause(retryDelaysMs[loginCount]!));
  }
}

async function exchangeTrees(options: ServerCallOptions): Promise<ServerCallOutcome> {
  const { method = "GET", url, signal, keepalive, isLongPoll, bNeedDealWith401 = true } = options;
  const body = method === "GET" ? undefined : bodyOf(options);
  const makeRequest = (): ServerRequest => {
    const address = serverUrl(url) + makeCacheBustingQuery();
    return { method, url: address, headers: headersOf(options), body, signal, keepalive, isLongPoll };
  };
  const reply = await (bNeedDealWith401 ? sendInSession(makeRequest) : sendWithBusyRetry(makeRequest()));
  return reply.status === 600 ? makeFailure(reply.header("X-HelpID") ?? "err.network", "", reply) : outcomeOf(reply);
}

/** Never rejects. Shows the load mask unless `bShowLoadMask` is false. */
export function callServer(options: ServerCallOptions): Promise<ServerCallOutcome> {
  const outcome = exchangeTrees(options).catch((error) => makeFailure("err.network", String(error)));
  return options.bShowLoadMask === false ? outcome : withLoadMask(outcome);
}
