/** For pages of others, which send their requests themselves. */
import { screens } from "../../app/screens.ts";
import { CConfig } from "../../core/config.ts";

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
  if (status === 401 && !bStayOnPage) screens.sessionEnded();
  if (status !== 200) return { ...result, iReturnData: responseText };
  try {
    const tree = new CConfig();
    tree.OpenIni(responseText);
    return { ...result, iReturnData: tree };
  } catch {
    return { ...result, iReturnData: responseText };
  }
}
