/**
 * The stack of everything that is open over a view: boxes, sheets, pickers, pictures, the recording screen, a record over
 * its list. Each layer belongs to the view below it.
 *
 * - `open` adds a layer. Only the top one can be used, and it gets the focus. A message box that opens while the user is
 *   typing gets it only after Tab or a tap outside the text.
 * - Back and Escape close the top layer. The focus returns to where it was.
 * - `comeToFront` is called, through `viewport`, when another view shows, or another request or conversation in the same
 *   view. It closes the sheets and questions over the previous one.
 */
import { nextTick, shallowRef } from "vue";
import { hasTextFocus } from "../app/typing.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { rethrowLater, runSafely } from "../core/rethrow.ts";
import { moveFocus } from "./key-guard.ts";
import { cancelNavigation, cancelNavigationAndMask } from "./pending-navigation.ts";

/**
 * - "page": disappears with its view, and returns with it.
 * - "third-party": is shown by third-party code.
 * - "sheet": closes when another view comes to the front.
 * - "question": a box that asks about what shows below it. It also closes when another view comes to the front.
 * - "news": a box that stays until the user has read it.
 */
export type LayerKind = "page" | "third-party" | "sheet" | "question" | "news";

export interface Layer {
  readonly kind: LayerKind;
  readonly name: string;
  /** Closes the layer without an answer. */
  close(): void;
  /** Returns the layer's element. Without one, the view below stays usable, as with the emoji picker. */
  element?(): HTMLElement | null;
  /** Only for layers that open and close by themselves: returns whether the layer shows. */
  isOpen?(): boolean;
}

/** Boxes are above sheets, and sheets above pages, in whichever order they opened. */
const level: Record<LayerKind, number> = { page: 0, "third-party": 1, sheet: 2, question: 3, news: 3 };
const isBox = ({ kind }: Layer): boolean => level[kind] === level.news;

interface Entry {
  layer: Layer;
  view: unknown;
  /** Gets the focus again when the layer closes. */
  focusBefore: Element | null;
}

const stack = shallowRef<Entry[]>([]);
let view: unknown = null;
const views = new LatestOnly();
let inertElements: Element[] = [];

/** The layers that show now, the lowest first. */
const shown = (): Entry[] =>
  stack.value.filter(({ layer, view: below }) =>
    layer.isOpen ? runSafely(() => layer.isOpen?.()) : below === view || layer.kind === "news",
  );

// ---- only the top layer can be used ----

/** Also makes elements inert that a view adds while a layer covers it. */
const observer = globalThis.MutationObserver && new MutationObserver(() => updateInert());

/** Returns the elements that `top` covers, without the load mask and tips. */
function elementsBelow(top: Element, others: Element[]): Element[] {
  const found = [document.getElementById("app"), ...others];
  for (let at = top; at.parentElement && at.parentElement !== document.body; at = at.parentElement) {
    found.push(...at.parentElement.children);
    observer.observe(at.parentElement, { childList: true });
  }
  return found.filter((one) => one !== null && !one.contains(top)) as Element[];
}

const openBoxes = (): Entry[] => shown().filter(({ layer }) => isBox(layer));
/** A message box doesn't take the focus while the user is typing. */
const focusable = (): Entry[] => shown().filter(({ layer }) => !(isBox(layer) && hasTextFocus()));

function updateInert(): void {
  for (const one of inertElements) one.removeAttribute("inert");
  observer.disconnect();
  const elements = focusable().flatMap(({ layer }) => layer.element?.() ?? []);
  const top = elements.pop();
  inertElements = top ? elementsBelow(top, elements) : [];
  for (const one of inertElements) one.setAttribute("inert", "");
  if (top && !top.contains(document.activeElement)) focusIn(top);
}

function focusIn(element: HTMLElement): void {
  if (element.tabIndex < 0) element.tabIndex = -1;
  moveFocus(element.querySelector<HTMLElement>("[data-first]") ?? element);
}

/** Moves the focus from a text field into the open message box. Returns false if there is no box. */
function focusBox(): boolean {
  const isBoxWaiting = hasTextFocus() && openBoxes().length > 0;
  if (isBoxWaiting) {
    (document.activeElement as HTMLElement).blur();
    updateInert();
  }
  return isBoxWaiting;
}

function remove(entry: Entry): boolean {
  if (!stack.value.includes(entry)) return false;
  stack.value = stack.value.filter((one) => one !== entry);
  if (!entry.layer.element) return true;
  const { activeElement } = document;
  const hadFocus = activeElement === document.body || entry.layer.element()?.contains(activeElement);
  updateInert();
  if (hadFocus && entry.focusBefore?.isConnected) moveFocus(entry.focusBefore as HTMLElement);
  return true;
}

export const layers = {
  /** Adds a layer. Returns a function that closes it, and that returns false if the layer was already closed. */
  open(layer: Layer): () => boolean {
    if (!isBox(layer) && !layer.isOpen) cancelNavigation();
    const entry = { layer, view, focusBefore: layer.element ? document.activeElement : null };
    const isAbove = (one: Entry) => level[one.layer.kind] > level[layer.kind];
    stack.value = [...stack.value.filter((one) => !isAbove(one)), entry, ...stack.value.filter(isAbove)];
    if (layer.element) void nextTick(updateInert);
    return () => remove(entry);
  },

  get isEmpty(): boolean {
    return shown().length === 0;
  },
  isOpen: (name: string): boolean => shown().some(({ layer }) => layer.name === name),
  /** Number of open layers, without message boxes: these open by themselves. */
  get openedByUser(): number {
    return shown().filter(({ layer }) => !isBox(layer)).length;
  },

  /** Closes the top layer, or the top one with that name. Returns false if there is none. */
  closeTop(name?: string): boolean {
    for (const entry of shown().reverse()) {
      const { layer } = entry;
      if (name !== undefined && layer.name !== name) continue;
      try {
        if (!isBox(layer)) cancelNavigationAndMask();
        if (!layer.isOpen) remove(entry);
        layer.close();
        return true;
      } catch (error) {
        // the next press must still close the layers below
        rethrowLater(error);
      }
    }
    return false;
  },

  /** Returns a function that returns true until another view shows. */
  peekView: views.peek,

  comeToFront(next: unknown): void {
    views.cancel();
    const closing = shown().filter(({ layer }) => layer.kind === "sheet" || layer.kind === "question");
    view = next;
    stack.value = stack.value.filter((one) => one.layer.isOpen || !closing.includes(one));
    for (const { layer } of closing.reverse()) runSafely(() => layer.close());
    if (inertElements.length > 0 || stack.value.some(({ layer }) => layer.element)) void nextTick(updateInert);
  },
};

globalThis.document?.addEventListener("keydown", (event) => {
  // keyCode 229 means IME composition: this key only ends a word
  if (event.keyCode === 229 || event.defaultPrevented) return;
  if (event.key === "Escape" ? layers.closeTop() : event.key === "Tab" && focusBox()) event.preventDefault();
});
// after a tap outside the text field, a waiting message box gets the focus
globalThis.document?.addEventListener("focusout", () => setTimeout(() => openBoxes().length > 0 && updateInert()));
