/**
 * The stack of everything that is open over a view: boxes, sheets, pickers, pictures, the recording screen, a record over
 * its list. Each layer belongs to the view below it.
 *
 * - `open` adds a layer. Only the top one can be used, and it gets the focus. A message box that opens while the user is
 *   typing gets it only after Tab or a tap outside the text.
 * - Back and Escape close the top layer. The focus returns to where it was.
 * - `bringViewToFront` is called, through `viewport`, when another view shows, or another request or conversation in the same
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
const layerLevelsByKind: Record<LayerKind, number> = { page: 0, "third-party": 1, sheet: 2, question: 3, news: 3 };
const isMessageBox = ({ kind }: Layer): boolean => layerLevelsByKind[kind] === layerLevelsByKind.news;

interface LayerEntry {
  layer: Layer;
  view: unknown;
  /** Gets the focus again when the layer closes. */
  focusBefore: Element | null;
}

const layerStack = shallowRef<LayerEntry[]>([]);
let currentView: unknown = null;
const viewChangeTracker = new LatestOnly();
let inertElements: Element[] = [];

/** The layers that show now, the lowest first. */
const findVisibleLayers = (): LayerEntry[] =>
  layerStack.value.filter(({ layer, view: below }) =>
    layer.isOpen ? runSafely(() => layer.isOpen?.()) : below === currentView || layer.kind === "news",
  );

// ---- only the top layer can be used ----

/** Also makes elements inert that a view adds while a layer covers it. */
const addedElementObserver = globalThis.MutationObserver && new MutationObserver(() => updateInertElements());

/** Returns the elements that `top` covers, without the load mask and tips. */
function findElementsBelow(top: Element, others: Element[]): Element[] {
  const coveredElements = [document.getElementById("app"), ...others];
  for (let node = top; node.parentElement && node.parentElement !== document.body; node = node.parentElement) {
    coveredElements.push(...node.parentElement.children);
    addedElementObserver.observe(node.parentElement, { childList: true });
  }
  return coveredElements.filter((one) => one !== null && !one.contains(top)) as Element[];
}

const findOpenBoxes = (): LayerEntry[] => findVisibleLayers().filter(({ layer }) => isMessageBox(layer));
/** A message box doesn't take the focus while the user is typing. */
const findFocusableLayers = (): LayerEntry[] =>
  findVisibleLayers().filter(({ layer }) => !(isMessageBox(layer) && hasTextFocus()));

function updateInertElements(): void {
  for (const element of inertElements) element.removeAttribute("inert");
  addedElementObserver.disconnect();
  const layerElements = findFocusableLayers().flatMap(({ layer }) => layer.element?.() ?? []);
  const topElement = layerElements.pop();
  inertElements = topElement ? findElementsBelow(topElement, layerElements) : [];
  for (const element of inertElements) element.setAttribute("inert", "");
  if (topElement && !topElement.contains(document.activeElement)) moveFocusInto(topElement);
}

function moveFocusInto(element: HTMLElement): void {
  if (element.tabIndex < 0) element.tabIndex = -1;
  moveFocus(element.querySelector<HTMLElement>("[data-first]") ?? element);
}

/** Moves the focus from a text field into the open message box. Returns false if there is no box. */
function focusWaitingMessageBox(): boolean {
  const isBoxWaiting = hasTextFocus() && findOpenBoxes().length > 0;
  if (isBoxWaiting) {
    (document.activeElement as HTMLElement).blur();
    updateInertElements();
  }
  return isBoxWaiting;
}

function removeLayer(layerEntry: LayerEntry): boolean {
  if (!layerStack.value.includes(layerEntry)) return false;
  layerStack.value = layerStack.value.filter((one) => one !== layerEntry);
  if (!layerEntry.layer.element) return true;
  const { activeElement } = document;
  const hadFocus = activeElement === document.body || layerEntry.layer.element()?.contains(activeElement);
  updateInertElements();
  if (hadFocus && layerEntry.focusBefore?.isConnected) moveFocus(layerEntry.focusBefore as HTMLElement);
  return true;
}

export const layers = {
  /** Adds a layer. Returns a function that closes it, and that returns false if the layer was already closed. */
  open(layer: Layer): () => boolean {
    if (!isMessageBox(layer) && !layer.isOpen) cancelNavigation();
    const layerEntry = { layer, view: currentView, focusBefore: layer.element ? document.activeElement : null };
    const isLayerAbove = (one: LayerEntry) => layerLevelsByKind[one.layer.kind] > layerLevelsByKind[layer.kind];
    layerStack.value = [
      ...layerStack.value.filter((one) => !isLayerAbove(one)),
      layerEntry,
      ...layerStack.value.filter(isLayerAbove),
    ];
    if (layer.element) void nextTick(updateInertElements);
    return () => removeLayer(layerEntry);
  },

  get isEmpty(): boolean {
    return findVisibleLayers().length === 0;
  },
  isOpen: (name: string): boolean => findVisibleLayers().some(({ layer }) => layer.name === name),
  /** Number of open layers, without message boxes: these open by themselves. */
  get userLayerCount(): number {
    return findVisibleLayers().filter(({ layer }) => !isMessageBox(layer)).length;
  },

  /** Closes the top layer, or the top one with that name. Returns false if there is none. */
  closeTop(name?: string): boolean {
    for (const layerEntry of findVisibleLayers().reverse()) {
      const { layer } = layerEntry;
      if (name !== undefined && layer.name !== name) continue;
      try {
        if (!isMessageBox(layer)) cancelNavigationAndMask();
        if (!layer.isOpen) removeLayer(layerEntry);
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
  peekView: viewChangeTracker.peek,

  bringViewToFront(nextView: unknown): void {
    viewChangeTracker.cancel();
    const closingLayers = findVisibleLayers().filter(
      ({ layer }) => layer.kind === "sheet" || layer.kind === "question",
    );
    currentView = nextView;
    layerStack.value = layerStack.value.filter((one) => one.layer.isOpen || !closingLayers.includes(one));
    for (const { layer } of closingLayers.reverse()) runSafely(() => layer.close());
    if (inertElements.length > 0 || layerStack.value.some(({ layer }) => layer.element))
      void nextTick(updateInertElements);
  },
};

globalThis.document?.addEventListener("keydown", (event) => {
  // keyCode 229 means IME composition: this key only ends a word
  if (event.keyCode === 229 || event.defaultPrevented) return;
  if (event.key === "Escape" ? layers.closeTop() : event.key === "Tab" && focusWaitingMessageBox())
    event.preventDefault();
});
// after a tap outside the text field, a waiting message box gets the focus
globalThis.document?.addEventListener("focusout", () =>
  setTimeout(() => findOpenBoxes().length > 0 && updateInertElements()),
);
