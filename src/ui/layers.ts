/**
 * All that lies over a view: boxes, sheets, pickers, pictures, the recording screen, a record over its list. One stack,
 * and each layer knows over which view it lies.
 *
 * - `open` puts something there. Nothing below the top one can be reached, and the cursor goes into that. Only a box that
 *   comes while somebody writes leaves it in the text until Tab or a tap leads into the box.
 * - Back and Escape close the top one. The cursor returns to where it was.
 * - `comeToFront` says that something else shows below: another view, or another request or conversation within the same
 *   one. What lay over the one before closes then, unanswered. Views call it through `viewport`.
 */
import { nextTick, shallowRef } from "vue";
import { isWriting } from "../app/typing.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { rethrowLater, runSafely } from "../core/rethrow.ts";
import { moveFocus } from "./key-guard.ts";
import { cancelNavigation, cancelNavigationAndMask } from "./pending-navigation.ts";

/**
 * - "page": belongs to its view, leaves with it and is there again when that comes back.
 * - "foreign": a business module of others shows it in its own way.
 * - "sheet": closes when something else comes to the front.
 * - "question": the same; a box that asks about what shows below it.
 * - "news": a box that nobody has read yet; it stays, whatever comes.
 */
export type LayerKind = "page" | "foreign" | "sheet" | "question" | "news";

export interface Layer {
  readonly kind: LayerKind;
  readonly name: string;
  /** Takes it away without an answer. */
  close(): void;
  /** What it shows. Without it the view below stays in use, as beside a choice of emoji. */
  element?(): HTMLElement | null;
  /** For one that comes and goes by itself: whether it shows. */
  isOpen?(): boolean;
}

/** A box lies over sheets, however late they come, and a page below them. */
const height: Record<LayerKind, number> = { page: 0, foreign: 1, sheet: 2, question: 3, news: 3 };
/** Boxes come by themselves: their reader still waits for what they asked for. */
const isBox = ({ kind }: Layer): boolean => height[kind] === height.news;

interface Placed {
  layer: Layer;
  view: unknown;
  /** Where the cursor was before. */
  cursor: Element | null;
}

const stack = shallowRef<Placed[]>([]);
let view: unknown = null;
const views = new LatestOnly();
let covered: Element[] = [];

/** From the lowest on. */
const shown = (): Placed[] =>
  stack.value.filter(({ layer, view: below }) =>
    layer.isOpen ? runSafely(() => layer.isOpen?.()) : below === view || layer.kind === "news",
  );

// ---- only the top one can be reached ----

/** A view that lives on below its page may show something new there. */
const watcher = globalThis.MutationObserver && new MutationObserver(() => cover());

/** The rest of the page: the load mask, tips and shields are no layers, and stay as they are. */
function besides(top: Element, others: Element[]): Element[] {
  const found = [document.getElementById("app"), ...others];
  for (let at = top; at.parentElement && at.parentElement !== document.body; at = at.parentElement) {
    found.push(...at.parentElement.children);
    watcher.observe(at.parentElement, { childList: true });
  }
  return found.filter((one) => one !== null && !one.contains(top)) as Element[];
}

const boxes = (): Placed[] => shown().filter(({ layer }) => isBox(layer));
/** Whoever writes when a box comes goes on in their text. */
const inUse = (): Placed[] => shown().filter(({ layer }) => !(isBox(layer) && isWriting()));

function cover(): void {
  for (const one of covered) one.removeAttribute("inert");
  watcher.disconnect();
  const elements = inUse().flatMap(({ layer }) => layer.element?.() ?? []);
  const top = elements.pop();
  covered = top ? besides(top, elements) : [];
  for (const one of covered) one.setAttribute("inert", "");
  if (top && !top.contains(document.activeElement)) enter(top);
}

function enter(element: HTMLElement): void {
  if (element.tabIndex < 0) element.tabIndex = -1;
  moveFocus(element.querySelector<HTMLElement>("[data-first]") ?? element);
}

function leadIntoBox(): boolean {
  const isBeside = isWriting() && boxes().length > 0;
  if (isBeside) {
    (document.activeElement as HTMLElement).blur();
    cover();
  }
  return isBeside;
}

function take(placed: Placed): boolean {
  if (!stack.value.includes(placed)) return false;
  stack.value = stack.value.filter((one) => one !== placed);
  if (!placed.layer.element) return true;
  const { activeElement } = document;
  const isInIt = activeElement === document.body || placed.layer.element()?.contains(activeElement);
  cover();
  if (isInIt && placed.cursor?.isConnected) moveFocus(placed.cursor as HTMLElement);
  return true;
}

// ---- what others do with it ----

export const layers = {
  /** Whoever takes it away by themselves calls the answer, which is false when it was gone already. */
  open(layer: Layer): () => boolean {
    if (!isBox(layer) && !layer.isOpen) cancelNavigation();
    const placed = { layer, view, cursor: layer.element ? document.activeElement : null };
    const isAbove = (one: Placed) => height[one.layer.kind] > height[layer.kind];
    stack.value = [...stack.value.filter((one) => !isAbove(one)), placed, ...stack.value.filter(isAbove)];
    if (layer.element) void nextTick(cover);
    return () => take(placed);
  },

  get isEmpty(): boolean {
    return shown().length === 0;
  },
  isOpen: (name: string): boolean => shown().some(({ layer }) => layer.name === name),
  /** How many the user has opened: boxes come by themselves. */
  get opened(): number {
    return shown().filter(({ layer }) => !isBox(layer)).length;
  },

  /** false: nothing lies over the view. One that fails must not keep the others from closing. */
  closeTop(name?: string): boolean {
    for (const placed of shown().reverse()) {
      const { layer } = placed;
      if (name !== undefined && layer.name !== name) continue;
      try {
        if (!isBox(layer)) cancelNavigationAndMask();
        if (!layer.isOpen) take(placed);
        layer.close();
        return true;
      } catch (error) {
        rethrowLater(error);
      }
    }
    return false;
  },

  /** Taken now; the answer tells later whether the same still shows. */
  here: views.peek,

  comeToFront(next: unknown): void {
    views.cancel();
    const left = shown().filter(({ layer }) => layer.kind === "sheet" || layer.kind === "question");
    view = next;
    stack.value = stack.value.filter((one) => one.layer.isOpen || !left.includes(one));
    for (const { layer } of left.reverse()) runSafely(() => layer.close());
    if (covered.length > 0 || stack.value.some(({ layer }) => layer.element)) void nextTick(cover);
  },
};

globalThis.document?.addEventListener("keydown", (event) => {
  // 229 is the input method's: it ends the word that is being composed
  if (event.keyCode === 229 || event.defaultPrevented) return;
  if (event.key === "Escape" ? layers.closeTop() : event.key === "Tab" && leadIntoBox()) event.preventDefault();
});
// a tap beside the text has led into the box
globalThis.document?.addEventListener("focusout", () => setTimeout(() => boxes().length > 0 && cover()));
