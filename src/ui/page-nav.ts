import { screens } from "../app/screens.ts";
import { isBox, type Layer, type LayerKind, layers } from "./layers.ts";
import { goneOn } from "./wish.ts";

/**
 * Every full-screen view and every pop-up is an entry of the browser's history; back does one step.
 * A return to a view goes back to its entry, so that nothing is left over which back would have to undo.
 */

interface PageState {
  state?: unknown;
  title?: string;
  query?: string;
  /** The full-screen view that begins here; what follows belongs to it, too. */
  view?: string;
  /** Something that the user began long ago has come to its end: they may wait for something else by now. */
  isLate?: boolean;
}

/** Each entry knows how many lie below it. */
const depthOf = (state: unknown): number => Number((state as { depth?: number } | null)?.depth ?? 0);

const addressWith = (query = ""): string => `${location.href.split("#")[0]}#${query}`;

export class CPageNav {
  private goBackInView: () => void = () => {};
  /** What the entries stand for, from the lowest on. */
  private readonly entries: Pick<PageState, "query" | "view">[] = [];
  private depth = depthOf(history.state);
  /** Steps that wait while the browser is on its way to another entry. */
  private waiting: (() => void)[] | null = null;
  private givingUp: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    window.addEventListener("popstate", ({ state }) => this.arrive(depthOf(state)));
  }

  PushState(page: PageState): void {
    goneOn();
    this.add(page);
    // they have come back with their view
    if (page.view) this.addLayers("page");
  }

  /** Something over the view, which back closes first. The answer is for whoever takes it away by themselves. */
  open(layer: Layer): () => boolean {
    if (!isBox(layer)) goneOn();
    this.add({ title: layer.name, query: layer.name });
    return layers.open(layer);
  }

  private add(page: PageState): void {
    this.whenStill(() => {
      this.depth += 1;
      this.write("pushState", page);
    });
  }

  ReplaceState(page: PageState): void {
    this.whenStill(() => this.write("replaceState", page));
  }

  /** To where the user has been before: of a view, the last place in it. What has no entry gets one. */
  ReturnTo(page: PageState): void {
    if (!page.isLate) goneOn();
    const name = page.view ? "view" : "query";
    this.whenStill(() => {
      const depth = this.entries.map((entry) => entry[name]).lastIndexOf(page[name], this.depth);
      if (depth < 0) this.PushState(page);
      else if (depth < this.depth) this.travel(depth - this.depth);
      else return;
      // what nobody has read yet has lost its entry
      this.addLayers("news");
    });
  }

  /** Back closes each of them first: without an entry that would be the one of what lies below. */
  private addLayers(kind: LayerKind): void {
    for (const { name: title } of layers.ofKind(kind)) this.add({ title, query: title });
  }

  private write(how: "pushState" | "replaceState", { state = {}, title = "", query, view }: PageState): void {
    this.entries[this.depth] = { query, view: view ?? this.entries[this.depth - 1]?.view ?? query };
    history[how]({ ...(state as object), depth: this.depth }, title, addressWith(query));
  }

  private whenStill(run: () => void): void {
    if (this.waiting) this.waiting.push(run);
    else run();
  }

  /** Moves in the browser's history without being asked to by the user. */
  private travel(steps: number): void {
    if (steps === 0) return;
    this.waiting = [];
    history.go(steps);
    // an entry that is not there is never reached
    this.givingUp = setTimeout(() => this.goOn(), 500);
  }

  private goOn(): void {
    clearTimeout(this.givingUp);
    const steps = this.waiting ?? [];
    this.waiting = null;
    for (const step of steps) this.whenStill(step);
  }

  private arrive(depth: number): void {
    const before = this.depth;
    this.depth = depth;
    if (this.waiting) this.goOn();
    // what has been left doesn't open again
    else if (depth > before) this.travel(before - depth);
    else {
      // one step is one step: what has opened while the browser was on its way keeps its entry; a page before has left none
      for (const entry of this.entries.slice(depth + 1, before)) if (entry) this.add(entry);
      this.GoPrePage();
    }
  }

  /** The first view has nothing to go back to: whatever is left over goes, and the page is left. */
  leavePage(): void {
    this.travel(-this.depth);
    this.whenStill(() => history.back());
  }

  /** Views of others tell how they open again; back leads to them without that. */
  Push(): void {}
  BatchPush(): void {}

  setView(goBack: () => void): void {
    this.goBackInView = goBack;
  }

  /** Presses that come faster than the browser moves follow one another, and never leave the page. */
  goBack(): void {
    this.whenStill(() => {
      if (this.depth > 0) this.travel(-1);
      this.whenStill(() => this.GoPrePage());
    });
  }

  GoPrePage(): void {
    // who goes back no longer waits for what is on its way: the page before can be used at once
    screens.loadMask.EnsureHide();
    if (layers.closeTop()) return;
    goneOn();
    this.goBackInView();
  }
}

let nav: CPageNav | undefined;
export function pageNav(): CPageNav {
  nav ??= new CPageNav();
  return nav;
}
