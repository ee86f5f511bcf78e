/** Message boxes, load mask and navigation for the lower layers. `ui` and `shell` provide them. */
import { environment, loginPageUrl } from "./address.ts";
import { leavePage } from "./leave-page.ts";

export interface BoxButton {
  id: string;
  text: string;
}

export interface Box {
  title: string;
  /** Everything that doesn't come from the language pack must be escaped. */
  markup: string;
  /** Plain text, shown after a tap on "Show Details". */
  detail?: string;
  /** Hidden until the user taps it. */
  secret?: string;
  buttons?: BoxButton[];
  /** The box asks about the view below it, and closes when that view does. Other boxes stay until the user closes them. */
  isQuestion?: boolean;
  done?(id: string): void;
  /** Called if the box is closed without a choice: by the back button, or with the view below it. */
  dismissed?(): void;
}

/** Shown until each `Show` has had its `Hide`. With a `holder`, `Hide` ends only the `Show` of the same holder. */
export interface LoadMask {
  Show(holder?: object): void;
  Hide(holder?: object): void;
  EnsureHide(): void;
}

function goTo(address: string, replace = false): void {
  if (!globalThis.location) return;
  if (replace) globalThis.location.replace(address);
  else globalThis.location.href = address;
}

const noMask: LoadMask = { Show() {}, Hide() {}, EnsureHide() {} };

/** The client's part of the state of the current entry in the browser's history. Third-party code may store other keys. */
export const ownHistoryState = (): { depth?: number; view?: string } => globalThis.history?.state?.mobileClient ?? {};

/** Number of the main page's entries below the current one in the browser's history, as `ui/page-nav.ts` has stored it. */
export const entriesBelow = (): number => ownHistoryState().depth ?? 0;

/** Hash of a login page below which the browser's history has entries of the main page. */
const overMain = "#over-main";

export const screens = {
  loadMask: noMask,
  showBox(box: Box): void {
    screens.alert(box.title);
  },
  alert(text: string): void {
    globalThis.alert?.(text);
  },
  /** Hides the tip at the top of the page, which third-party pages may show. */
  hideInfoTip(): void {},
  goTo,
  /**
   * Login and main page replace each other in the history, so that "back" leads to where the user came from. Entries that
   * the main page has added for open views stay below the login page, and the next main page reuses them.
   */
  goToLogin(): void {
    const page = loginPageUrl();
    leavePage(() => screens.goTo(page + (entriesBelow() > 0 ? overMain : ""), true), page);
  },
  /** Called when the server no longer knows the session. The main page replaces it, to keep unsaved input. */
  sessionEnded(): void {
    screens.goToLogin();
  },
  goToMain(): void {
    const query = globalThis.location?.search || (environment.isNative ? "?bIsNative=true" : "");
    const page = `${environment.fendRoot}/mobile/main.html${query}`;
    let isOverMain = globalThis.history?.state === overMain;
    leavePage(() => {
      if (isOverMain) history.back();
      else screens.goTo(page, true);
      // a second step back would leave the client
      isOverMain = false;
    }, page);
  },
};

/** Shows the load mask until `wait` has settled. */
export function withLoadMask<T>(wait: Promise<T>): Promise<T> {
  const holder = {};
  screens.loadMask.Show(holder);
  // hides it later, so that it doesn't flicker if the caller shows it again at once
  return wait.finally(() => setTimeout(() => screens.loadMask.Hide(holder)));
}
