import { watch } from "vue";
import { entriesBelow, ownHistoryState } from "../app/screens.ts";
import { runSafely } from "../core/rethrow.ts";
import { layers } from "./layers.ts";
import { cancelNavigation, cancelNavigationAndMask } from "./pending-navigation.ts";
import { viewport } from "./viewport.ts";

/**
 * Makes the browser's back button close the top layer or go back one step in the view, and keeps the address up to date.
 *
 * Each press removes an entry from the browser's history, so the page keeps entries in reserve. The main list is on the
 * page's first entry, from which "back" leaves the client. Each open step is one entry higher, plus one more, because a
 * second press may come before the page has handled the first.
 *
 * Browsers skip entries that a page adds without a recent tap. So entries are added only right after a tap. In all other
 * cases (a box that opens by itself, a question that "back" opened, a reload) the page moves forward to entries that exist.
 *
 * The address ends with the name of the view that shows, which third-party code reads. It is written only when it changes,
 * because iPhones allow only 100 changes in 30 seconds.
 */

interface PageState {
  state?: object;
  title?: string;
  query?: string;
}

/**
 * Delay in ms before the page moves to its first entry, from which "back" leaves the client. A second press within this time
 * was still meant for the view before the main list.
 */
const leaveDelay = 350;
/** Time in ms after a tap in which entries can be added. iPhones allow 10 s. */
const tapLifetime = 9000;

/** Returns the number of the history entry that matches the open views and layers. */
function neededDepth(): number {
  const { active } = viewport;
  const steps = layers.userLayerCount + (active?.GoBack ? 1 + (active.depth ?? 0) : 0);
  return steps > 0 || !layers.isEmpty ? Math.max(steps, 1) + 1 : 0;
}

export class CPageNav {
  /** Number of the page's history entry, or of the one that it is moving to. */
  private depth = entriesBelow();
  /** Number of the highest entry that exists. */
  private highest = this.depth;
  /** Time of the last tap or key, unless the history has moved since. */
  private tappedAt = (navigator.userActivation?.hasBeenActive ?? true) ? performance.now() : -tapLifetime;
  /** The browser is loading another page, which a move in the history would cancel. */
  private isUnloading = false;

  constructor() {
    window.addEventListener("popstate", () => this.onHistoryMove());
    // after a return from the back/forward cache, the entries above may belong to another page
    window.addEventListener("pageshow", ({ persisted }) => {
      if (persisted) this.highest = this.depth;
    });
    window.addEventListener("beforeunload", () => {
      this.isUnloading = true;
    });
    for (const type of ["click", "keydown"]) window.addEventListener(type, () => this.onUserInput(), true);
    watch([neededDepth, () => viewport.active], () => this.syncHistory());
  }

  private onUserInput(): void {
    this.tappedAt = performance.now();
    this.isUnloading = false;
    // keep entries in reserve for a box that opens by itself
    if (this.highest === 0) this.addEntriesUpTo(2);
    this.syncHistory();
  }

  private onHistoryMove(): void {
    const [now, before] = [entriesBelow(), this.depth];
    this.tappedAt = -tapLifetime;
    this.isUnloading = false;
    if (now < before) runSafely(() => this.GoPrePage());
    this.depth = now;
    this.syncHistory();
  }

  private get canAddEntries(): boolean {
    return performance.now() - this.tappedAt < tapLifetime;
  }

  /** False while the browser still moves to `depth`; `onHistoryMove` then updates the page. */
  private get isAtRest(): boolean {
    return this.depth === entriesBelow();
  }

  /** Moves to the entry that is needed, and writes the view's name into the address. */
  syncHistory(): void {
    if (!this.isAtRest) return;
    const needed = neededDepth();
    if (needed === 0) setTimeout(() => this.goToFirstEntry(), leaveDelay);
    else if (this.canAddEntries) this.addEntriesUpTo(needed);
    else this.goToEntry(Math.max(this.depth, Math.min(needed, this.highest)));
    this.writeViewName();
  }

  private writeViewName(): void {
    const name = viewport.active?.name;
    const canWrite = !this.isUnloading && this.isAtRest;
    if (name && name !== ownHistoryState().view && canWrite) this.write("replaceState", { query: name });
  }

  private goToFirstEntry(): void {
    if (neededDepth() === 0 && this.isAtRest) this.goToEntry(0);
  }

  private goToEntry(depth: number): void {
    if (depth === this.depth || this.isUnloading) return;
    history.go(depth - this.depth);
    this.depth = depth;
  }

  private addEntriesUpTo(depth: number): void {
    while (this.depth < depth) this.addEntry({ query: viewport.active?.name });
  }

  private addEntry(page: PageState): void {
    this.depth += 1;
    this.highest = this.depth;
    this.write("pushState", page);
  }

  private write(how: "pushState" | "replaceState", { state, title = "", query = "" }: PageState): void {
    const own = { depth: this.depth, view: viewport.active?.name };
    // third-party code may use the same names; earlier versions of the client, to which a server may return, read `own` there
    history[how]({ ...own, ...state, mobileClient: own }, title, `${location.href.split("#")[0]}#${query}`);
  }

  /** Third-party code calls this for each place that it shows. After a step back the place has an entry already. */
  PushState(page: PageState): void {
    cancelNavigation();
    if (this.canAddEntries && this.isAtRest) this.addEntry(page);
  }

  ReplaceState(page: PageState): void {
    this.write("replaceState", page);
  }

  /** Third-party views register here how they can be reopened. Does nothing, because "back" works without that. */
  Push(): void {}
  BatchPush(): void {}

  GoPrePage(): void {
    if (layers.closeTop()) return;
    cancelNavigationAndMask();
    viewport.active?.GoBack?.();
  }
}

let nav: CPageNav | undefined;
export function pageNav(): CPageNav {
  nav ??= new CPageNav();
  return nav;
}

/** Does the same as the phone's own back button. */
export const goBack = (): void => pageNav().GoPrePage();
