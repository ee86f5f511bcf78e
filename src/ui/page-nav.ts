import { watch } from "vue";
import { entriesBelow, screens } from "../app/screens.ts";
import { guarded } from "../core/rethrow.ts";
import { layers } from "./layers.ts";
import { viewport } from "./viewport.ts";
import { goneOn } from "./wish.ts";

/**
 * Back does one step of what is on the screen: it closes what lies on top, or goes back in the view. The browser's own
 * button leaves an entry of its history for that, so there must be one to leave. The main list stands on the page's first
 * entry, from where back leads out. For each step that has been opened since the page stands one higher, and one more: a
 * second press may come before the page has heard of the first.
 *
 * Browsers pass over the entries of a page that adds some without a tap. So only what a tap has opened gets new ones. What
 * a press has not closed goes up again to those that are there, and a page that begins anew stands on those of the one before.
 */

interface PageState {
  state?: object;
  title?: string;
  query?: string;
}

/** Whoever presses again within this time has not seen yet that the main list is there. */
const hasty = 350;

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
  /** Since the last step in the browser's history. */
  private hasTapped = navigator.userActivation?.hasBeenActive ?? true;

  constructor() {
    window.addEventListener("popstate", () => this.arrive());
    // what had lain above it may have given way to the page that has been visited since
    window.addEventListener("pageshow", ({ persisted }) => {
      if (persisted) this.highest = this.depth;
    });
    for (const type of ["click", "keydown"]) window.addEventListener(type, () => this.hear(), true);
    watch(depthWanted, () => this.settle());
  }

  private hear(): void {
    this.hasTapped = true;
    this.settle();
  }

  private arrive(): void {
    const [now, before] = [entriesBelow(), this.depth];
    this.hasTapped = false;
    if (now < before) guarded(() => this.GoPrePage());
    this.depth = now;
    this.settle();
  }

  /** Goes where the page has to stand; who is on the way already looks again on arrival. */
  settle(): void {
    if (this.depth !== entriesBelow()) return;
    const wanted = depthWanted();
    if (wanted === 0) setTimeout(() => this.goHome(), hasty);
    else if (!this.hasTapped) this.travel(Math.max(this.depth, Math.min(wanted, this.highest)));
    else while (this.depth < wanted) this.add({ query: viewport.active?.name });
  }

  private goHome(): void {
    if (depthWanted() === 0 && this.depth === entriesBelow()) this.travel(0);
  }

  private travel(depth: number): void {
    if (depth === this.depth) return;
    history.go(depth - this.depth);
    this.depth = depth;
  }

  private add(page: PageState): void {
    this.depth += 1;
    this.highest = this.depth;
    this.write("pushState", page);
  }

  private write(how: "pushState" | "replaceState", { state, title = "", query = "" }: PageState): void {
    history[how]({ ...state, depth: this.depth }, title, `${location.href.split("#")[0]}#${query}`);
  }

  /** Pages of others name their places; who goes back to one has its entry already. */
  PushState(page: PageState): void {
    goneOn();
    if (this.hasTapped && this.depth === entriesBelow()) this.add(page);
  }

  ReplaceState(page: PageState): void {
    this.write("replaceState", page);
  }

  /** Views of others tell how they open again; back leads to them without that. */
  Push(): void {}
  BatchPush(): void {}

  GoPrePage(): void {
    // who goes back no longer waits for what is on its way: the page before can be used at once
    screens.loadMask.EnsureHide();
    if (layers.closeTop()) return;
    goneOn();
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
