/** Synchronous requests, and helpers for requests that third-party code sends itself. */
import { environment, makeCacheBustingQuery, serverUrl } from "../../app/address.ts";
import { lpk } from "../../app/lpk.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import { MIMETYPE } from "../../net/content-types.ts";
import { bodyOf } from "../../net/exchange.ts";
import { isOwnSession } from "../../net/page-account.ts";
import { relogin } from "../../net/session.ts";

/** True if the request can be sent, because it isn't in flight. */
export const IsXhrReady = (request?: XMLHttpRequest | null): boolean =>
  !!request && (request.readyState === XMLHttpRequest.UNSENT || request.readyState === XMLHttpRequest.DONE);

interface RequestResult {
  bReqIsOk: boolean;
  stErrorId: string;
  iReturnData: CConfig | string;
}

export function GetReqResult(request: XMLHttpRequest, bStayOnPage = false): RequestResult {
  const { status, responseText } = request;
  const result = { bReqIsOk: status === 200, stErrorId: request.getResponseHeader("X-HelpID") ?? "" };
  if (status === 401 && !bStayOnPage) pageUi.handleSessionEnd();
  if (status !== 200) return { ...result, iReturnData: responseText };
  try {
    const tree = new CConfig();
    tree.fillFromIni(responseText);
    return { ...result, iReturnData: tree };
  } catch {
    return { ...result, iReturnData: responseText };
  }
}

interface BlockingRequest {
  url: string;
  xhr?: XMLHttpRequest;
  method?: string;
  contentType?: string;
  cfgSendData?: CConfig;
  iHeader?: Record<string, string>;
  /** True: if the session has ended, return a failure instead of going to the login page. */
  bLoginInvoke?: boolean;
}

const makeFailure = (iReturnData = ""): RequestResult => ({ bReqIsOk: false, stErrorId: "", iReturnData });

function sendSync(request: XMLHttpRequest, options: BlockingRequest): void {
  const { url, method = "POST", contentType = MIMETYPE.INI, iHeader = {} } = options;
  const headers = new Headers({ "Content-Type": contentType, Accept: MIMETYPE.INI });
  for (const [name, value] of Object.entries(iHeader)) headers.set(name, value);
  request.open(method, serverUrl(url) + makeCacheBustingQuery(), false);
  headers.forEach((value, name) => {
    request.setRequestHeader(name, value);
  });
  request.send(bodyOf(options) || null);
}

/** True after the alert about the host has been shown. It shows only once on a page. */
let hasReportedRefusedHost = false;
function reportRefusedHost(): void {
  if (!hasReportedRefusedHost) pageUi.alert(lpk("Specified host does not providing RA VIV service"));
  hasReportedRefusedHost = true;
}

function requestSync(options: BlockingRequest, request: XMLHttpRequest): RequestResult {
  for (let attemptNumber = 0; attemptNumber < 21; attemptNumber += 1) {
    sendSync(request, options);
    if (request.status !== 600) break;
    const retryTime = Date.now() + 500;
    while (Date.now() < retryTime);
  }
  const { status } = request;
  if (status === 410) reportRefusedHost();
  const result = GetReqResult(request, options.bLoginInvoke);
  const hidesFailureDetails = status === 410 || status === 600 || (status === 401 && !options.bLoginInvoke);
  return hidesFailureDetails ? makeFailure() : result;
}

/** Sends a request and returns its response. The page is blocked meanwhile. */
export function SynAjax(options: BlockingRequest): RequestResult {
  const { xhr = new XMLHttpRequest() } = options;
  // another tab may have logged in somebody else
  if (!IsXhrReady(xhr) || !isOwnSession()) return makeFailure();
  try {
    return requestSync(options, xhr);
  } catch (error) {
    return makeFailure(String(error));
  }
}

/** Only the phone app has a saved login. In a browser neither callback is called. */
export async function RetryAutoLogin(options: { fnSuccess?: () => void; fnFailure?: () => void }): Promise<void> {
  if (!environment.isNative) return;
  (await relogin()) ? options.fnSuccess?.() : options.fnFailure?.();
}

/** To be called when the session has ended. The phone app logs in again, a browser goes to the login page. */
export async function Process401RetryIfNeed({ fnSuccess }: { fnSuccess?: () => void }): Promise<void> {
  if (environment.isNative) await RetryAutoLogin({ fnSuccess, fnFailure: pageUi.handleSessionEnd });
  else pageUi.handleSessionEnd();
}
