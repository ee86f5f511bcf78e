/**
 * Binds a page to its user. All tabs of a browser share one session. If another user logs in in another tab, this page
 * would send its requests as that user. So if the session cookie has changed, the page checks the user before its next
 * request.
 */
import { GetXhrQueryString, serverUrl } from "../app/address.ts";
import { retryOnTimeout } from "../app/network.ts";
import { readCookie } from "../app/page.ts";
import { CConfig } from "../core/config.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { MIMETYPE } from "./content-types.ts";
import { foreignHtmlError } from "./foreign-html.ts";
import { sessionCookie } from "./session.ts";
import { networkErrorReply, type Reply, sendUnchecked, setGuard, timeoutReply } from "./transport.ts";

let session = "";

const sessionId = (): string => readCookie(document.cookie, sessionCookie);

/** False if another tab has logged in or out since the last check. */
export const isOwnSession = (): boolean => sessionId() === session;

function userIn(reply: Reply): number {
  const self = new CConfig();
  self.OpenIni(reply.text);
  return self.ReadDWord("", "ID");
}

/** Returns null if the session belongs to `user`. Otherwise requests must not be sent, and get the returned reply. */
const checkUser = shareInFlight(async (user: number, onOtherUser: (user: number) => void): Promise<Reply | null> => {
  while (!isOwnSession()) {
    const checkedSession = sessionId();
    const url = serverUrl("/KVB/LCore/Self/Get") + GetXhrQueryString();
    const reply = await retryOnTimeout((attempt) =>
      sendUnchecked({ method: "GET", url, headers: { Accept: MIMETYPE.INI }, ...attempt }),
    );
    if (checkedSession !== sessionId()) continue;
    // not `timeoutReply`, which means that a request may have been executed: the actual request wasn't even sent
    if (reply === timeoutReply) return networkErrorReply;
    if (reply.status !== 200 || foreignHtmlError(reply)) return reply;
    const loggedInUser = userIn(reply);
    if (loggedInUser !== user) {
      onOtherUser(loggedInUser);
      return new Promise(() => {});
    }
    session = checkedSession;
  }
  return null;
});

/** Blocks all requests if another user has logged in. `onOtherUser` gets that user's id, and must reload the page. */
export function bindPageToUser(user: number, onOtherUser: (user: number) => void): void {
  session = readCookie(globalThis.prefetchCookies ?? document.cookie, sessionCookie);
  setGuard(() => (isOwnSession() ? null : checkUser(user, onOtherUser)));
}
