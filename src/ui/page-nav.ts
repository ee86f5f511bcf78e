import { watch } from "vue";
import { countEarlierHistoryEntries, readOwnHistoryState } from "../app/page-ui.ts";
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

interface HistoryEntry {
  state?: object;
  title?: string;
  query?: string;
}

/**
 * Delay in ms before the page moves to its first entry, from which "back" leaves the client. A second press within this time
 * was still meant for the view before the main list.
 */
const returnToFirstHistoryEntryDelayMs = 350;
/** Time in ms after a tap in which entries can be added. iPhones allow 10 s. */
const maxMsFromTapToNewHistoryEntry = 9000;

/** Returns the number of the history entry that matches the open views and layers. */
function countNeededHistoryEntries(): number {
  const { active } = viewport;
  const backStepCount = layers.userLayerCount + (active?.GoBack ? 1 + (active.depth ?? 0) : 0);
  return backStepCount > 0 || !layers.isEmpty ? Math.max(backStepCount, 1) + 1 : 0;
}

export class CPageNav {
  /** Number of the page's history entry, or of the one that it is moving to. */
  private currentHistoryEntryNumber = countEarlierHistoryEntries();
  /** Number of the highest entry that exists. */
  private highestHistoryEntryNumber = this.currentHistoryEntryNumber;
  /** Time of the last tap or key, unless the history has moved since. */
  private lastTapTime =
    (navigator.userActivation?.hasBeenActive ?? true) ? performance.now() : -maxMsFromTapToNewHistoryEntry;
  /** The browser is loading another page, which a move in the history would cancel. */
  private isUnloading = false;

  constructor() {
    window.addEventListener("popstate", () => this.onHistoryMove());
    // after a return from the back/forward cache, the entries above may belong to another page
    window.addEventListener("pageshow", ({ persisted }) => {
      if (persisted) this.highestHistoryEntryNumber = this.currentHistoryEntryNumber;
    });
    window.addEventListener("beforeunload", () => {
      this.isUnloading = true;
    });
    for (const type of ["click", "keydown"]) window.addEventListener(type, () => this.onUserInput(), true);
    watch([countNeededHistoryEntries, () => viewport.active], () => this.matchHistoryToLayers());
  }

  private onUserInput(): void {
    this.lastTapTime = performance.now();
    this.isUnloading = false;
    // keep entries in reserve for a box that opens by itself
    if (this.highestHistoryEntryNumber === 0) this.addHistoryEntriesUpTo(2);
    this.matchHistoryToLayers();
  }

  private onHistoryMove(): void {
    const [now, before] = [countEarlierHistoryEntries(), this.currentHistoryEntryNumber];
    this.lastTapTime = -maxMsFromTapToNewHistoryEntry;
    this.isUnloading = false;
    if (now < before) runSafely(() => this.closeTopLayerOrGoBack());
    this.currentHistoryEntryNumber = now;
    this.matchHistoryToLayers();
  }

  private get canAddEntries(): boolean {
    return performance.now() - this.lastTapTime < maxMsFromTapToNewHistoryEntry;
  }

  /** False while the browser still moves to `currentHistoryEntryNumber`; `onHistoryMove` then updates the page. */
  private get isAtRest(): boolean {
    return this.currentHistoryEntryNumber === countEarlierHistoryEntries();
  }

  /** Moves to the entry that is needed, and writes the view's name into the address. */
  matchHistoryToLayers(): void {
    if (!this.isAtRest) return;
    const neededEntryCount = countNeededHistoryEntries();
    if (neededEntryCount === 0) setTimeout(() => this.goToFirstHistoryEntry(), returnToFirstHistoryEntryDelayMs);
    else if (this.canAddEntries) this.addHistoryEntriesUpTo(neededEntryCount);
    else
      this.goToHistoryEntry(
        Math.max(this.currentHistoryEntryNumber, Math.min(neededEntryCount, this.highestHistoryEntryNumber)),
      );
    this.writeViewNameIntoAddress();
  }

  private writeViewNameIntoAddress(): void {
    const viewName = viewport.active?.name;
    const canReplaceHistoryEntry = !this.isUnloading && this.isAtRest;
    if (viewName && viewName !== readOwnHistoryState().view && canReplaceHistoryEntry)
      this.writeHistoryEntry("replaceState", { query: viewName });
  }

  private goToFirstHistoryEntry(): void {
    if (countNeededHistoryEntries() === 0 && this.isAtRest) this.goToHistoryEntry(0);
  }

  private goToHistoryEntry(entryNumber: number): void {
    if (entryNumber === this.currentHistoryEntryNumber || this.isUnloading) return;
    history.go(entryNumber - this.currentHistoryEntryNumber);
    this.currentHistoryEntryNumber = entryNumber;
  }

  private addHistoryEntriesUpTo(entryNumber: number): void {
    while (this.currentHistoryEntryNumber < entryNumber) this.addHistoryEntry({ query: viewport.active?.name });
  }

  private addHistoryEntry(page: HistoryEntry): void {
    this.currentHistoryEntryNumber += 1;
    this.highestHistoryEntryNumber = this.currentHistoryEntryNumber;
    this.writeHistoryEntry("pushState", page);
  }

  private writeHistoryEntry(how: "pushState" | "replaceState", { state, title = "", query = "" }: HistoryEntry): void {
    const historyState = { depth: this.currentHistoryEntryNumber, view: viewport.active?.name };
    // third-party code may use the same names; earlier versions of the client, to which a server may return, read `historyState` there
    history[how](
      { ...historyState, ...state, mobileClient: historyState },
      title,
      `${location.href.split("#")[0]}#${query}`,
    );
  }

  /** Third-party code calls this for each place that it shows. After a step back the place has an entry already. */
  PushState(page: HistoryEntry): void {
    cancelNavigation();
    if (this.canAddEntries && this.isAtRest) this.addHistoryEntry(page);
  }

  ReplaceState(page: HistoryEntry): void {
    this.writeHistoryEntry("replaceState", page);
  }

  /** Does nothing. Third-party views register how they can be reopened, but "back" works without that. */
  Push(): void {}
  /** Does nothing, like `Push`. */
  BatchPush(): void {}

  closeTopLayerOrGoBack(): void {
    if (layers.closeTop()) return;
    cancelNavigationAndMask();
    viewport.active?.GoBack?.();
  }
}

let pageNav: CPageNav | undefined;
export function getPageNav(): CPageNav {
  pageNav ??= new CPageNav();
  return pageNav;
}

/** Does the same as the phone's own back button. */
export const goBack = (): void => getPageNav().closeTopLayerOrGoBack();
