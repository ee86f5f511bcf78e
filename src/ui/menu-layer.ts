import { getCurrentInstance, onBeforeUnmount, Teleport, type VNode } from "vue";
import { type LayerKind, layers } from "./layers.ts";

/** What a component shows, also when that stands elsewhere in the page, and behind what darkens that. */
function elementOf({ component, type, children, el }: VNode): HTMLElement | null {
  if (component) return elementOf(component.subTree);
  return type === Teleport ? elementOf((children as VNode[]).at(-1)!) : (el as HTMLElement | null);
}

function useLayer(kind: LayerKind, name: string, close: () => void): { leave: () => void } {
  const instance = getCurrentInstance()!;
  const forget = layers.open({ kind, name, close, element: () => elementOf(instance.subTree) });
  onBeforeUnmount(forget);
  return { leave: () => void (forget() && close()) };
}

/** For what lies over a view: back closes it before it leaves the view, and so does whatever else comes to the front. */
export const useMenuLayer = (name: string, close: () => void) => useLayer("sheet", name, close);

/** The same for a whole page over the view, which may have menus of its own. It leaves and returns with its view. */
export const usePageLayer = (name: string, close: () => void) => useLayer("page", name, close);
