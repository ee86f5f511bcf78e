/**
 * Binds a page to its user. All tabs of a browser share one session. If another user logs in in another tab, this page
 * would send its requests as that user. The phone app logs in again by itself, but the account may belong to another user
 * by then. So if the session has changed, the page checks the user before its next request.
 */
import { makeCacheBustingQuery, serverUrl } from "../app/address.ts";
import { retryOnTimeout } from "../app/network.ts";
import { readCookie } from "../app/page.ts";
import { CConfig } from "../core/config.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { MIMETYPE } from "./content-types.ts";
import { findProxyErrorId } from "./proxy-page.ts";
import { readSessionId, sessionCookieName } from "./session.ts";
import { networkErrorReply, type Reply, sendEvenIfBlocked, setRequestBlocker, timeoutReply } from "./transport.ts";

let checkedSessionId = "";

/** False after a login or logout, also in another tab, until the user has been checked. */
export const isOwnSession = (): boolean => readSessionId() === checkedSessionId;

function readUserId(reply: Reply): number {
  const userTree = new CConfig();
  userTree.fillFromIni(reply.text);
  return userTree.ReadDWord("", "ID");
}

/** Returns null if the session belongs to `user`. Otherwise requests must not be sent, and get the returned reply. */
const checkUserOfSession = shareInFlight(
  async (userId: number, onOtherUser: (user: number) => void): Promise<Reply | null> => {
    while (!isOwnSession()) {
      const currentSessionId = readSessionId();
      const url = serverUrl("/KVB/LCore/Self/Get") + makeCacheBustingQuery();
      const reply = await retryOnTimeout((attempt) =>
        sendEvenIfBlocked({ method: "GET", url, headers: { Accept: MIMETYPE.INI }, ...attempt }),
      );
      if (currentSessionId !== readSessionId()) continue;
      // not `timeoutReply`, which means that a request may have been executed: the actual request wasn't even sent
      if (reply === timeoutReply) return networkErrorReply;
      if (reply.status !== 200 || findProxyErrorId(reply)) return reply;
      const loggedInUserId = readUserId(reply);
      if (loggedInUserId !== userId) {
        onOtherUser(loggedInUserId);
        return new Promise(() => {});
      }
      checkedSessionId = currentSessionId;
    }
    return null;
  },
);

/** Blocks all requests if another user has logged in. `onOtherUser` gets that user's id, and must reload the page. */
export function bindPageToUser(userId: number, onOtherUser: (user: number) => void): void {
  checkedSessionId = readCookie(globalThis.prefetchCookies ?? document.cookie, sessionCookieName);
  setRequestBlocker(() => (isOwnSession() ? null : checkUserOfSession(userId, onOtherUser)));
}
