/** What the layers below may ask of the page; ui and shell fill it in. */
import { loginPageUrl, place } from "./address.ts";

export interface BoxButton {
  id: string;
  text: string;
}

export interface Box {
  title: string;
  /** Texts of the language pack; whatever else stands in it has been escaped. */
  markup: string;
  /** Shown as text behind "Show Details". */
  detail?: string;
  /** Stands behind the text, hidden until it is tapped, and is gone with the box. */
  secret?: string;
  buttons?: BoxButton[];
  /** About what shows below it: it goes, unanswered, when something else comes there. All else stays until it is read. */
  isQuestion?: boolean;
  done?(id: string): void;
  /** Closed without a choice: by the back button, or since something else came to the front. */
  dismissed?(): void;
}

/** One hold for each `Show`; a holder may be named, so that it never lets go of another's. */
export interface LoadMask {
  Show(holder?: object): void;
  Hide(holder?: object): void;
  EnsureHide(): void;
}

function leave(address: string, isWayBackLost = false): void {
  if (!globalThis.location) return;
  if (isWayBackLost) globalThis.location.replace(address);
  else globalThis.location.href = address;
}

/** Leaves the page. A step in the browser's history breaks off the way to the next one: then it is taken again. */
export function leaveBy(go: () => void): void {
  const page: Window | undefined = globalThis.window;
  page?.addEventListener("popstate", go);
  page?.addEventListener("pagehide", () => page.removeEventListener("popstate", go), { once: true });
  go();
}

const noMask: LoadMask = { Show() {}, Hide() {}, EnsureHide() {} };

/** Each entry of the main page in the browser's history knows how many lie below it (`ui/page-nav.ts`). */
export const entriesBelow = (): number => Number(globalThis.history?.state?.depth ?? 0);

/** Ends the address of a login page that lies over the main page. */
const overMain = "#over-main";

export const screens = {
  loadMask: noMask,
  showBox(box: Box): void {
    screens.alert(box.title);
  },
  alert(text: string): void {
    globalThis.alert?.(text);
  },
  /** The tip at the top of the page, which pages of others may show. */
  hideInfoTip(): void {},
  goTo: leave,
  /**
   * Login and main page take each other's place: back leads to where the user came from. Where something was open, entries
   * of the main page lie below; the next one begins on them.
   */
  goToLogin(): void {
    leaveBy(() => screens.goTo(loginPageUrl() + (entriesBelow() > 0 ? overMain : ""), true));
  },
  /** The server no longer knows who is here; the main page keeps what was being typed. */
  sessionEnded(): void {
    screens.goToLogin();
  },
  goToMain(): void {
    if (globalThis.history?.state === overMain) {
      history.back();
      return;
    }
    const query = globalThis.location?.search || (place.isNative ? "?bIsNative=true" : "");
    screens.goTo(`${place.fendRoot}/mobile/main.html${query}`, true);
  },
};

/** The load mask covers the page until then. */
export function masked<T>(wait: Promise<T>): Promise<T> {
  const holder = {};
  screens.loadMask.Show(holder);
  // the next step of a chain takes the mask before this one lets it go
  return wait.finally(() => setTimeout(() => screens.loadMask.Hide(holder)));
}
