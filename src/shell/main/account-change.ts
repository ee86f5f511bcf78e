/** The page belongs to who opened it: it ends with their session, and when another tab has logged somebody else in. */
import { ShowInfo } from "../../app/boxes.ts";
import { lpk, lpkTip, onceTextsAreHere } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import { noteSessionEnd } from "../../app/session-end.ts";
import { pageAtRest } from "../../app/typing.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import { escapeHtml } from "../../core/text.ts";
import { exchange } from "../../net/exchange.ts";
import { belongTo, isOwnSession } from "../../net/page-account.ts";
import { bfcache } from "../boot/bfcache.ts";
import { leavePageWhenSent } from "./leave-when-sent.ts";

const nameOf = (user: number): string => models().GetUserMgr().GetUserNameById(user, { bWithAlias: true });

function reloadForOtherAccount(other: number): void {
  const key = "msg.other_account";
  const values = { Other: nameOf(other), User: nameOf(models().GetAppMgr().GetLoginUserId()) };
  screens.loadMask.EnsureHide();
  ShowInfo(lpk(key), escapeHtml(lpkTip(key, values)), () => void leavePageWhenSent(() => location.reload()));
}

/** Any request finds out whose session there is; who looks at the page must not have to send one. */
function recheckSession(): void {
  if (document.visibilityState === "visible" && !isOwnSession())
    void exchange({ url: "/KVB/CLI/VerifySession", bShowLoadMask: false });
}

export function watchAccountChange(): void {
  belongTo(models().GetAppMgr().GetLoginUserId(), (other) => onceTextsAreHere(() => reloadForOtherAccount(other)));
  bfcache.canKeepPage = isOwnSession;
  document.addEventListener("visibilitychange", recheckSession);
  window.addEventListener("focus", recheckSession);
  screens.sessionEnded = shareInFlight(async () => {
    noteSessionEnd("lost");
    // most of what is on its way will be refused, too
    await pageAtRest(5000);
    screens.goToLogin();
  });
}
