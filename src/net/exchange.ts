/** One exchange with the server, from a config tree to a config tree, with the rules for every status. */
import { environment, GetXhrQueryString, serverUrl } from "../app/address.ts";
import { GetLocale } from "../app/locale.ts";
import { isStarting, timeoutErrorId } from "../app/reply.ts";
import { screens, withLoadMask } from "../app/screens.ts";
import { CConfig } from "../core/config.ts";
import { pause } from "../core/pause.ts";
import { MIMETYPE } from "./content-types.ts";
import { foreignHtmlError } from "./foreign-html.ts";
import { currentSession, relogin } from "./session.ts";
import {
  type Reply,
  type Request,
  send,
  sendWithRetry,
  type Transport,
  timeoutReply,
  trackInFlight,
} from "./transport.ts";

export interface ExchangeOptions {
  url: string;
  method?: string;
  header?: Record<string, string>;
  contentType?: string;
  cfgSendData?: CConfig;
  bShowLoadMask?: boolean;
  /** false: a lost session is an ordinary failure. */
  bNeedDealWith401?: boolean;
  signal?: AbortSignal;
  /** The server answers when something happens, however long that takes. */
  isLongPoll?: boolean;
}

export interface Outcome {
  bOk: boolean;
  stErrId: string;
  stErrMsg: string;
  /** The server has refused, and asking again changes nothing. */
  isFinal?: boolean;
  /** An empty tree after a failure. */
  cfgResult: CConfig;
  reply: Reply | null;
}

const waits = [50, 200, 400, 800, 1600];

export function bodyOf({ contentType = MIMETYPE.INI, cfgSendData }: Partial<ExchangeOptions>): string | undefined {
  if (!cfgSendData) return undefined;
  if (contentType === MIMETYPE.JSON) return cfgSendData.SaveJson();
  return contentType === MIMETYPE.INI ? cfgSendData.SaveIni() : "";
}

function headersOf({ contentType = MIMETYPE.INI, header }: ExchangeOptions): Record<string, string> {
  const headers: Record<string, string> = {
    "Content-Type": contentType,
    Accept: MIMETYPE.INI,
    "X-Locale": GetLocale(),
  };
  if (environment.temporarySession) headers["X-TMPSID"] = environment.temporarySession;
  // names of headers are equal in small and capital letters
  const given = new Set(Object.keys(header ?? {}).map((name) => name.toLowerCase()));
  const own = Object.entries(headers).filter(([name]) => !given.has(name.toLowerCase()));
  return { ...Object.fromEntries(own), ...header };
}

/** Of the client's own faults these pass: it was too slow, too early or too busy. */
const passing = [408, 425, 429];
/** Without a reason it isn't the server that speaks, but what stands before it: a proxy knows no pages while that is renewed. */
const isRefusal = ({ status, header }: Reply): boolean =>
  header("X-HelpID") !== null && status >= 400 && status < 500 && !passing.includes(status);

function failure(stErrId: string, stErrMsg: string, reply: Reply | null = null): Outcome {
  return { bOk: false, stErrId, stErrMsg, cfgResult: new CConfig(), reply };
}

export function outcomeOf(reply: Reply): Outcome {
  if (reply === timeoutReply) return failure(timeoutErrorId, "", reply);
  const foreign = foreignHtmlError(reply);
  if (foreign) return failure(foreign, "", reply);
  const stErrId = reply.header("X-HelpID") ?? "err.network";
  if (reply.status !== 200) return { ...failure(stErrId, reply.text, reply), isFinal: isRefusal(reply) };
  try {
    const cfgResult = new CConfig();
    cfgResult.OpenIni(reply.text);
    return { bOk: true, stErrId: "", stErrMsg: "", cfgResult, reply };
  } catch (error) {
    return failure(stErrId, String(error), reply);
  }
}

/** Leaves the page; who waits for an answer waits until it is gone. */
function leaveForLogin(): Promise<never> {
  screens.sessionEnded();
  return new Promise(() => {});
}

/** The user waits for everything that the start reads, so silent requests are retried early. */
const sendOnce: Transport = (request) =>
  request.method === "GET" && isStarting() ? sendWithRetry(request) : send(request);

/** Asks again while the server is busy. */
export async function sendWithBusyRetry(request: Request): Promise<Reply> {
  for (let busy = 0; ; busy += 1) {
    const reply = await sendOnce(request);
    if (reply.status !== 600 || busy === waits.length) return reply;
    await trackInFlight(request, pause(waits[busy]!));
  }
}

/**
 * Sends until the server takes it: waits while it is busy, and on a phone replaces a session that is over. Without one the
 * page leaves for the login.
 */
export async function sendInSession(makeRequest: () => Request): Promise<Reply> {
  for (let renewed = 0; ; renewed += 1) {
    const isNewest = currentSession();
    const request = makeRequest();
    const reply = await sendWithBusyRetry(request);
    if (reply.status !== 401) return reply;
    if (!environment.isNative) return leaveForLogin();
    // each login was good and yet the session is refused: no use in going on
    if (renewed === waits.length) return reply;
    if (!(await trackInFlight(request, relogin(isNewest)))) return leaveForLogin();
    await trackInFlight(request, pause(waits[renewed]!));
  }
}

async function converse(options: ExchangeOptions): Promise<Outcome> {
  const { method = "GET", url, signal, isLongPoll, bNeedDealWith401 = true } = options;
  const body = method === "GET" ? undefined : bodyOf(options);
  const makeRequest = (): Request => {
    const address = serverUrl(url) + GetXhrQueryString();
    return { method, url: address, headers: headersOf(options), body, signal, isLongPoll };
  };
  const reply = await (bNeedDealWith401 ? sendInSession(makeRequest) : sendWithBusyRetry(makeRequest()));
  return reply.status === 600 ? failure(reply.header("X-HelpID") ?? "err.network", "", reply) : outcomeOf(reply);
}

/** Never rejects: a request that cannot be sent ends as a failure. */
export function exchange(options: ExchangeOptions): Promise<Outcome> {
  const outcome = converse(options).catch((error) => failure("err.network", String(error)));
  return options.bShowLoadMask === false ? outcome : withLoadMask(outcome);
}
