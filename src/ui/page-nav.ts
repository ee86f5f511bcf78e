import { watch } from "vue";
import { entriesBelow } from "../app/screens.ts";
import { runSafely } from "../core/rethrow.ts";
import { layers } from "./layers.ts";
import { viewport } from "./viewport.ts";
import { cancelNavigation, stopNavigation } from "./pending-navigation.ts";

/**
 * Back does one step of what is on the screen: it closes what lies on top, or goes back in the view. The browser's own
 * button leaves an entry of its history for that, so there must be one to leave. The main list stands on the page's first
 * entry, from where back leads out. For each step that has been opened since the page stands one higher, and one more: a
 * second press may come before the page has heard of the first.
 *
 * Browsers pass over the entries of a page that adds some without a tap, or long after it. So only what a tap opens gets new
 * ones, at once (`answerTap`). All else goes up to those that are there: what a press has not closed, a box that comes by
 * itself, and a page that begins anew, which stands on those of the one before.
 *
 * The address names the view that shows: pages of others read it. An entry that was made for another view gets the new name,
 * once, since iPhones let a page write only a hundred times in half a minute.
 */

interface PageState {
  state?: object;
  title?: string;
  query?: string;
}

/** Whoever presses again within this time has not seen yet that the main list is there. */
const hasty = 350;
/** On iPhones a tap counts for ten seconds. */
const tapCounts = 9000;

/** How many entries what is open needs below it. */
function depthWanted(): number {
  const { active } = viewport;
  const steps = layers.opened + (active?.GoBack ? 1 + (active.depth ?? 0) : 0);
  return steps > 0 || !layers.isEmpty ? Math.max(steps, 1) + 1 : 0;
}

export class CPageNav {
  /** Where the page stands, or is on its way to. */
  private depth = entriesBelow();
  private highest = this.depth;
  /** The last tap since a step in the browser's history. */
  private tappedAt = (navigator.userActivation?.hasBeenActive ?? true) ? performance.now() : -tapCounts;
  /** For another page: a step in the history would break that off. */
  private isLeaving = false;

  constructor() {
    window.addEventListener("popstate", () => this.arrive());
    // what had lain above it may have given way to the page that has been visited since
    window.addEventListener("pageshow", ({ persisted }) => {
      if (persisted) this.highest = this.depth;
    });
    window.addEventListener("beforeunload", () => {
      this.isLeaving = true;
    });
    for (const type of ["click", "keydown"]) window.addEventListener(type, () => this.hear(), true);
    watch([depthWanted, () => viewport.active], () => this.settle());
  }

  private hear(): void {
    this.tappedAt = performance.now();
    this.isLeaving = false;
    // in reserve, for a box that comes by itself
    if (this.highest === 0) this.climb(2);
    this.settle();
  }

  private arrive(): void {
    const [now, before] = [entriesBelow(), this.depth];
    this.tappedAt = -tapCounts;
    this.isLeaving = false;
    if (now < before) runSafely(() => this.GoPrePage());
    this.depth = now;
    this.settle();
  }

  private get hasTapped(): boolean {
    return performance.now() - this.tappedAt < tapCounts;
  }

  /** Goes where the page has to stand; who is on the way already looks again on arrival. */
  settle(): void {
    if (this.depth !== entriesBelow()) return;
    const wanted = depthWanted();
    if (wanted === 0) setTimeout(() => this.goHome(), hasty);
    else if (!this.hasTapped) this.travel(Math.max(this.depth, Math.min(wanted, this.highest)));
    else this.climb(wanted);
    this.nameView();
  }

  private nameView(): void {
    const name = viewport.active?.name;
    const isStill = !this.isLeaving && this.depth === entriesBelow();
    if (name && name !== history.state?.view && isStill) this.write("replaceState", { query: name });
  }

  private goHome(): void {
    if (depthWanted() === 0 && this.depth === entriesBelow()) this.travel(0);
  }

  private travel(depth: number): void {
    if (depth === this.depth || this.isLeaving) return;
    history.go(depth - this.depth);
    this.depth = depth;
  }

  private climb(depth: number): void {
    while (this.depth < depth) this.add({ query: viewport.active?.name });
  }

  private add(page: PageState): void {
    this.depth += 1;
    this.highest = this.depth;
    this.write("pushState", page);
  }

  private write(how: "pushState" | "replaceState", { state, title = "", query = "" }: PageState): void {
    const own = { depth: this.depth, view: viewport.active?.name };
    history[how]({ ...state, ...own }, title, `${location.href.split("#")[0]}#${query}`);
  }

  /** Pages of others name their places; who goes back to one has its entry already. */
  PushState(page: PageState): void {
    cancelNavigation();
    if (this.hasTapped && this.depth === entriesBelow()) this.add(page);
  }

  ReplaceState(page: PageState): void {
    this.write("replaceState", page);
  }

  /** Views of others tell how they open again; back leads to them without that. */
  Push(): void {}
  BatchPush(): void {}

  GoPrePage(): void {
    if (layers.closeTop()) return;
    stopNavigation();
    viewport.active?.GoBack?.();
  }
}

let nav: CPageNav | undefined;
export function pageNav(): CPageNav {
  nav ??= new CPageNav();
  return nav;
}

/** What a back button does: the same as the phone's own. */
export const goBack = (): void => pageNav().GoPrePage();
