/** The main list: greeting, to-do count, and a row for each view that the user may open. */
import { reactive } from "vue";
import { askYesNo } from "../../app/boxes.ts";
import { GetInitMainViewCb, GetMainNavListClickCb, GetTitle, type MainListItem } from "../../app/context.ts";
import { workInFlight } from "../../app/in-flight.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { removePendingUploads } from "../../app/pending-uploads.ts";
import { discardUnsavedInput } from "../../app/unsaved-input.ts";
import { pause } from "../../core/pause.ts";
import { runSafely } from "../../core/rethrow.ts";
import { once } from "../../core/shared-work.ts";
import { isOwnSession } from "../../net/page-account.ts";
import { forgetLogin } from "../../net/saved-login.ts";
import { setSessionCookie } from "../../net/session.ts";
import { layers } from "../../ui/layers.ts";
import { markComponentRaw, type ViewPanel } from "../../ui/viewport.ts";
import MainList from "./MainList.vue";

const makeBuiltInRows = (): MainListItem[] => [
  ["idListIMsgItem", lpk("Instant Messager"), "", 1000, "icon-imsg icon-gonggao", "#instmsg."],
  ["idListRequestAndApproval", lpk("Request and Approval"), "", 2000, "icon-req icon-shenqing", "#req_apv."],
];

/**
 * Collects the rows of business modules. Call it before the modules' start-up tasks run: some expect that their row has
 * been collected, and some add rows to the returned array.
 */
export function collectModuleRows(): MainListItem[] {
  const rows: MainListItem[] = [];
  for (const addRows of GetInitMainViewCb()) runSafely(() => addRows({ ggstMainListData: rows }));
  return rows;
}

/** Returns a text's width, measured in Latin letters. A Chinese character is almost twice as wide. */
const measureInLetters = (text: string): number =>
  [...text].reduce((length, character) => length + (character > "\u2e7f" ? 1.75 : 1), 0);

/** Timeout in ms for pending requests before logging out. */
const logoutTimeoutMs = 5000;

/** Covers the page with the load mask, so that it can't be used. Resolves when the user presses "back" to stop waiting. */
const coverPageUntilBack = (): Promise<void> =>
  new Promise((close) => {
    pageUi.loadMask.Show();
    const findLoadMask = () => document.querySelector<HTMLElement>(".loading-w");
    layers.open({ kind: "news", name: "Waiting", element: findLoadMask, close, isOpen: () => true });
  });

export class MainPanel implements ViewPanel {
  readonly name = "Main";
  readonly component = markComponentRaw(MainList);
  readonly state = reactive({
    rows: [] as MainListItem[],
    todoCount: "",
    rowsWithNews: new Set<string>(),
    portrait: "",
  });
  readonly title = GetTitle();
  readonly userId = models().getLoggedInUserMgr().GetLoginUserId();
  /**
   * Returns descriptions of the unsaved input that would be lost by logging out. `UnsavedInputStore` replaces this
   * function.
   */
  listUnsavedInput = (): string[] => [];
  private readonly tapHandlers: Record<string, () => void>;

  constructor(tapHandlers: Record<string, () => void>) {
    this.tapHandlers = tapHandlers;
  }

  get userName(): string {
    return models().GetUserMgr().GetUserNameById(this.userId, { bWithAlias: true });
  }

  get greeting(): string {
    return lpk("mob.Hello, {UserName}", { UserName: this.userName });
  }

  get greetingWidth(): number {
    return measureInLetters(this.greeting);
  }

  /** Rows with the same order number stay in the order in which they were added: modules first, as they were loaded. */
  fillRows(rows: readonly MainListItem[]): void {
    const appMgr = models().getLoggedInUserMgr();
    const visibleRows = [...rows, ...makeBuiltInRows()].filter(([, , , , , right]) => appMgr.CanShowWin(right));
    this.state.rows = visibleRows.sort((a, b) => a[3] - b[3]);
  }

  handleTap(id: string): void {
    const tapHandler = this.tapHandlers[id];
    if (tapHandler) tapHandler();
    else for (const callback of GetMainNavListClickCb()) runSafely(() => callback(id));
  }

  async logOut(): Promise<void> {
    const unsavedInput = runSafely(this.listUnsavedInput) ?? [];
    const warning = unsavedInput.length > 0 ? ["", lpk("mob.This would be lost:"), ...unsavedInput] : [];
    if (!(await askYesNo(lpk("dlg.logout"), [lpk("dlg.logout", null, 1), ...warning].join("\n")))) return;
    const backPressPromise = coverPageUntilBack();
    // do this first, because the page may be closed at any time
    await forgetLogin();
    const leaveOnce = once(() => this.endSessionAndLeave());
    // don't wait if the page is hidden, because it may never run again
    for (const event of ["pagehide", "visibilitychange"]) window.addEventListener(event, leaveOnce);
    // wait for pending requests, because they need this user's session
    await Promise.race([workInFlight.waitUntilDone(logoutTimeoutMs), backPressPromise]);
    await leaveOnce();
  }

  /** Ends the session and goes to the login page. From now on, no input is saved. */
  private async endSessionAndLeave(): Promise<void> {
    discardUnsavedInput(this.userId);
    const cleanUps = [models().getLoggedInUserMgr().Logout(), removePendingUploads(this.userId)];
    // with a timeout, because the server may be unreachable
    await Promise.race([Promise.allSettled(cleanUps), pause(2000)]);
    // the logout request may have failed, so remove the session's cookie, unless another tab has started a new session
    if (isOwnSession()) await setSessionCookie("");
    pageUi.goToLogin();
  }
}
