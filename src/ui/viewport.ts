import { type Component, markRaw, shallowReactive, watch } from "vue";
import { layers } from "./layers.ts";
import { cancelNavigation } from "./pending-navigation.ts";

/** A full-screen view: a plain class with its state; its component gets it as `panel`. */
export interface CardPanel {
  readonly name: string;
  readonly component: Component;
  /** One step back; without it the view is where back ends. */
  GoBack?(): void;
  /** How many steps lie between its first page and what it shows. */
  readonly depth?: number;
}

type Direction = "forward" | "back";

const state = shallowReactive({
  active: null as CardPanel | null,
  /** The first view stands there at once, and can be tapped. */
  direction: "none" as Direction | "none",
});

watch(
  () => state.active,
  // the first view comes by itself
  (_, before) => before && cancelNavigation(),
  { flush: "sync" },
);

export const viewport = {
  state,
  get active(): CardPanel | null {
    return state.active;
  },
  /** Brings a view to the front. */
  show(panel: CardPanel, direction: Direction = "forward"): void {
    layers.comeToFront(panel);
    if (state.active === panel) return;
    state.direction = state.active ? direction : "none";
    state.active = panel;
  },
  /** Within a view something else takes the place of what showed, such as another request. */
  changeWithin(panel: CardPanel): void {
    if (state.active === panel) layers.comeToFront(panel);
  },
};

/** For the component of a view. */
export const panelComponent = (component: Component): Component => markRaw(component);
