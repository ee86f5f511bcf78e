import { isHtml, type Reply } from "../app/reply.ts";

const tooLargeStatus = 413;

/** Returns an error id if a proxy or captive portal has responded with HTML in place of the server, or "" if not. */
export function findProxyErrorId({ status, header, text }: Reply): string {
  const isFromServer = status !== 200 && header("X-HelpID") !== null;
  if (isFromServer || !isHtml(text)) return "";
  return status === tooLargeStatus ? "err.websvo.too_large" : "err.network.foreign";
}
