import { type Component, markRaw, shallowReactive, watch } from "vue";
import { layers } from "./layers.ts";
import { cancelNavigation } from "./pending-navigation.ts";

/** The state of a full-screen view. Its component gets it as the prop `panel`. */
export interface ViewPanel {
  readonly name: string;
  readonly component: Component;
  /** Goes one step back. The main list doesn't have this method, because "back" leaves the client there. */
  GoBack?(): void;
  /** Number of steps from the view's first page to the current one. */
  readonly depth?: number;
}

type SlideDirection = "forward" | "back";

const state = shallowReactive({
  active: null as ViewPanel | null,
  /** "none" for the first view, which doesn't slide in and can be tapped at once. */
  direction: "none" as SlideDirection | "none",
});

watch(
  () => state.active,
  // not for the first view, which opens without a tap
  (_, before) => before && cancelNavigation(),
  { flush: "sync" },
);

export const viewport = {
  state,
  get active(): ViewPanel | null {
    return state.active;
  },
  /** Shows a view. */
  show(panel: ViewPanel, direction: SlideDirection = "forward"): void {
    layers.bringViewToFront(panel);
    if (state.active === panel) return;
    state.direction = state.active ? direction : "none";
    state.active = panel;
  },
  /** Called when a view shows something else, such as another request. */
  closeMenusOf(panel: ViewPanel): void {
    if (state.active === panel) layers.bringViewToFront(panel); // closes its menus
  },
};

/** Prevents Vue from making the component reactive. */
export const markComponentRaw = (component: Component): Component => markRaw(component);
