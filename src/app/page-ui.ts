/** Message boxes, load mask and navigation for the lower layers. `ui` and `shell` provide them. */
import { environment, loginPageUrl } from "./address.ts";
import { leavePage } from "./leave-page.ts";

export interface BoxButton {
  id: string;
  text: string;
}

export interface BoxContent {
  title: string;
  /** Everything that doesn't come from the language pack must be escaped. */
  markup: string;
  /** Plain text, shown after a tap on "Show Details". */
  detail?: string;
  /** Hidden until the user taps it. */
  secret?: string;
  buttons?: BoxButton[];
  /** True if the box asks about the view below it: it is closed together with that view. Other boxes stay open. */
  isQuestion?: boolean;
  done?(id: string): void;
  /** Called if the box is closed without a choice: by the back button, or together with the view below it. */
  dismissed?(): void;
}

/**
 * Shown until `Hide` was called for each `Show`. With a `holder`, `Hide` only counts for the `Show` with the same
 * holder.
 */
export interface LoadMask {
  Show(holder?: object): void;
  Hide(holder?: object): void;
  forceHide(): void;
}

function goTo(address: string, replace = false): void {
  if (!globalThis.location) return;
  if (replace) globalThis.location.replace(address);
  else globalThis.location.href = address;
}

const emptyLoadMask: LoadMask = { Show() {}, Hide() {}, forceHide() {} };

/**
 * State that the client has stored in the current entry of the browser's history. Earlier versions stored it without a key
 * of its own.
 */
export function readOwnHistoryState(): { depth?: number; view?: string } {
  const state = globalThis.history?.state;
  return state?.mobileClient ?? state ?? {};
}

/** Number of entries of the main page before the current one in the browser's history. `ui/page-nav.ts` stores it. */
export const countEarlierHistoryEntries = (): number => readOwnHistoryState().depth ?? 0;

/** Hash of the login page if the browser's history has entries of the main page before it. */
const loginHashAfterMainPage = "#over-main";

export const pageUi = {
  // functions that show boxes and the load mask, and navigate. Each page replaces some of them
  loadMask: emptyLoadMask,
  showBox(box: BoxContent): void {
    pageUi.alert(box.title);
  },
  alert(text: string): void {
    globalThis.alert?.(text);
  },
  /**
   * Hides the tip at the top of the page, which third-party pages may show. Only the main page has it, and replaces
   * this function.
   */
  hideInfoTip(): void {},
  goTo,
  /**
   * Login and main page replace each other in the history, so that "back" leads to where the user came from. If the
   * main page has added entries for open views, they stay before the login page, and the next main page reuses them.
   */
  goToLogin(): void {
    const pageUrl = loginPageUrl();
    leavePage(
      () => pageUi.goTo(pageUrl + (countEarlierHistoryEntries() > 0 ? loginHashAfterMainPage : ""), true),
      pageUrl,
    );
  },
  /** Called when the server no longer knows the session. The main page replaces it, to keep unsaved input. */
  handleSessionEnd(): void {
    pageUi.goToLogin();
  },
  goToMain(): void {
    const query = globalThis.location?.search || (environment.isNative ? "?bIsNative=true" : "");
    const pageUrl = `${environment.clientRootUrl}/mobile/main.html${query}`;
    let isPreviousPageMain = globalThis.history?.state === loginHashAfterMainPage;
    leavePage(() => {
      if (isPreviousPageMain) history.back();
      else pageUi.goTo(pageUrl, true);
      // `leavePage` may call this again, but a second step back would leave the client
      isPreviousPageMain = false;
    }, pageUrl);
  },
};

/** Shows the load mask until `work` has settled. */
export function withLoadMask<T>(work: Promise<T>): Promise<T> {
  const maskToken = {}; // `Hide` must get the same object as `Show`
  pageUi.loadMask.Show(maskToken);
  // hidden a moment later, so that it doesn't flicker if the caller shows it again immediately
  return work.finally(() => setTimeout(() => pageUi.loadMask.Hide(maskToken)));
}
