/** The door for a module's screens. */
import { completeView, type Panel } from "./module.ts";

export { default as TitleBar } from "../ui/TitleBar.vue";
export { goBack, panelComponent, viewport } from "../ui/viewport.ts";
export type { Panel } from "./module.ts";

export function defineView(module: string, view: { panel?(): Panel }): void {
  completeView(module, view.panel?.());
}
