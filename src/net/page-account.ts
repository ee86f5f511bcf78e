/**
 * One page, one account. The tabs of a browser share one session: after a login in another tab, what somebody sends here
 * would go out in the other's name. So a page knows by which session it was opened; as soon as there is another one,
 * it asks whose that is before it sends anything more.
 */
import { GetXhrQueryString, serverUrl } from "../app/address.ts";
import { cookieIn } from "../app/page.ts";
import { CConfig } from "../core/config.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { MIMETYPE } from "./content-types.ts";
import { foreignHtmlError } from "./foreign-html.ts";
import { sessionCookie } from "./session.ts";
import { networkErrorReply, type Reply, sendUnchecked, setGuard, timeoutReply } from "./transport.ts";

let session = "";

const sessionNow = (): string => cookieIn(document.cookie, sessionCookie);

/** No other tab has logged in or out. */
export const isOwnSession = (): boolean => sessionNow() === session;

function userIn(reply: Reply): number {
  const self = new CConfig();
  self.OpenIni(reply.text);
  return self.ReadDWord("", "ID");
}

/** null for the page's own user; else what comes in place of any answer, because nothing may be sent. */
const checkUser = shareInFlight(async (user: number, other: (user: number) => void): Promise<Reply | null> => {
  while (!isOwnSession()) {
    const asked = sessionNow();
    const url = serverUrl("/KVB/LCore/Self/Get") + GetXhrQueryString();
    const reply = await sendUnchecked({ method: "GET", url, headers: { Accept: MIMETYPE.INI } });
    if (asked !== sessionNow()) continue;
    // what was to be sent has not been: that much is known
    if (reply === timeoutReply) return networkErrorReply;
    if (reply.status !== 200 || foreignHtmlError(reply)) return reply;
    const found = userIn(reply);
    if (found !== user) {
      other(found);
      return new Promise(() => {});
    }
    session = asked;
  }
  return null;
});

/** From now on the page sends only in this user's name. `other` hears once who else is there; the page has to begin anew. */
export function bindPageToUser(user: number, other: (user: number) => void): void {
  session = cookieIn(globalThis.prefetchCookies ?? document.cookie, sessionCookie);
  setGuard(() => (isOwnSession() ? null : checkUser(user, other)));
}
