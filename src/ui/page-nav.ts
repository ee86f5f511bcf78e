import { rethrowLater } from "../core/rethrow.ts";

/** Every full-screen view and every pop-up is an entry of the browser's history; back does one step. */

/** Something over the view that back closes first. */
export interface Layer {
  isOpen(): boolean;
  close(): void;
}

interface PageState {
  state?: unknown;
  title?: string;
  query?: string;
  prepage?: string;
}

const addressWith = (query = ""): string => `${location.href.split("#")[0]}#${query}`;

export class CPageNav {
  private readonly views = new Map<string, () => void>();
  private readonly previous: string[] = [];
  private readonly layers = new Map<string, Layer>();
  private goBackInView: () => void = () => {};

  constructor() {
    window.addEventListener("popstate", () => this.GoPrePage());
  }

  PushState({ state = {}, title = "", query, prepage }: PageState): void {
    if (prepage) this.previous.push(prepage);
    history.pushState(state, title, addressWith(query));
  }

  ReplaceState({ state = {}, title = "", query }: PageState): void {
    history.replaceState(state, title, addressWith(query));
  }

  Push({ view, fnCb }: { view: string; fnCb: () => void }): void {
    this.views.set(view, fnCb);
  }

  BatchPush({ giViewCb }: { giViewCb: { view: string; fnCb: () => void }[] }): void {
    for (const entry of giViewCb) this.Push(entry);
  }

  /** Layers close in this order, whatever the order of their coming. */
  private static readonly order = ["picture", "emoji", "menu", "box", "module"];

  setLayer(name: "picture" | "emoji" | "menu" | "box" | "module", layer: Layer): void {
    this.layers.set(name, layer);
  }

  isOpen = (name: string): boolean => this.layers.get(name)?.isOpen() ?? false;

  close(name: string): void {
    if (this.isOpen(name)) this.layers.get(name)?.close();
  }

  setView(goBack: () => void): void {
    this.goBackInView = goBack;
  }

  GoPrePage(): void {
    for (const name of CPageNav.order) {
      // a layer that fails must not keep the others from closing
      try {
        const layer = this.layers.get(name);
        if (!layer?.isOpen()) continue;
        layer.close();
        return;
      } catch (error) {
        rethrowLater(error);
      }
    }
    this.goBackInView();
  }
}

let nav: CPageNav | undefined;
export function pageNav(): CPageNav {
  nav ??= new CPageNav();
  return nav;
}
