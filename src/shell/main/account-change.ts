/** Ends the page when its session has ended, or when somebody else has logged in in another tab. */
import { ShowInfo } from "../../app/boxes.ts";
import { lpk, lpkTip, runWhenTextsLoaded } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { recordSessionEnd } from "../../app/session-end.ts";
import { waitUntilTypingAndRequestsEnd } from "../../app/typing.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import { escapeHtml } from "../../core/text.ts";
import { callServer } from "../../net/exchange.ts";
import { bindPageToUser, isOwnSession } from "../../net/page-account.ts";
import { backForwardCacheRules } from "../boot/bfcache.ts";
import { leavePageWhenSent } from "./leave-when-sent.ts";

const userNameOf = (user: number): string => models().GetUserMgr().GetUserNameById(user, { bWithAlias: true });

function reloadForOtherUser(otherUserId: number): void {
  const textKey = "msg.other_account";
  const userNames = {
    Other: userNameOf(otherUserId),
    User: userNameOf(models().getLoggedInUserMgr().GetLoginUserId()),
  };
  pageUi.loadMask.forceHide();
  ShowInfo(lpk(textKey), escapeHtml(lpkTip(textKey, userNames)), () => void leavePageWhenSent(() => location.reload()));
}

/** Called when the page becomes visible. If another tab has changed the session, a request checks whose session it is. */
function recheckSession(): void {
  if (document.visibilityState === "visible" && !isOwnSession())
    void callServer({ url: "/KVB/CLI/VerifySession", bShowLoadMask: false });
}

export function watchAccountChange(): void {
  bindPageToUser(models().getLoggedInUserMgr().GetLoginUserId(), (otherUserId) =>
    runWhenTextsLoaded(() => reloadForOtherUser(otherUserId)),
  );
  backForwardCacheRules.canKeepPage = isOwnSession;
  document.addEventListener("visibilitychange", recheckSession);
  window.addEventListener("focus", recheckSession);
  pageUi.handleSessionEnd = shareInFlight(async () => {
    recordSessionEnd("lost");
    // wait only 5 s for requests in flight: without a session, the server refuses most of them
    await waitUntilTypingAndRequestsEnd(5000);
    pageUi.goToLogin();
  });
}
