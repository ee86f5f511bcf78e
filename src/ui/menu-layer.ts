import { getCurrentInstance, onBeforeUnmount, Teleport, type VNode } from "vue";
import { type LayerKind, layers } from "./layers.ts";

/** Returns a component's element, also if the component teleports it to another place in the page. */
function elementOf({ component, type, children, el }: VNode): HTMLElement | null {
  if (component) return elementOf(component.subTree);
  return type === Teleport ? elementOf((children as VNode[]).at(-1)!) : (el as HTMLElement | null);
}

function useLayer(kind: LayerKind, name: string, close: () => void): { leave: () => void } {
  const componentInstance = getCurrentInstance()!;
  const removeLayer = layers.open({ kind, name, close, element: () => elementOf(componentInstance.subTree) });
  onBeforeUnmount(removeLayer);
  return { leave: () => void (removeLayer() && close()) };
}

/** Makes a component a layer over the view. It closes on "back", and when another view comes to the front. */
export const useMenuLayer = (name: string, close: () => void) => useLayer("sheet", name, close);

/** Makes a component a page over the view. It closes on "back", and disappears and returns with its view. */
export const usePageLayer = (name: string, close: () => void) => useLayer("page", name, close);
