import { isHtml, type Reply } from "../app/reply.ts";

/** Error ids for statuses of proxies. */
const errorIdByStatus: Record<number, string> = {
  413: "err.websvo.too_large",
  // the server is being restarted or maintained
  502: "err.network.down",
  503: "err.network.down",
};

/** Returns an error id if a proxy or captive portal has responded with HTML in place of the server, or "" if not. */
export function findProxyErrorId({ status, header, text }: Reply): string {
  const isFromServer = status !== 200 && header("X-HelpID") !== null;
  return isFromServer || !isHtml(text) ? "" : (errorIdByStatus[status] ?? "err.network.foreign");
}
