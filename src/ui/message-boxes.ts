import { type App, h, shallowReactive } from "vue";
import type { Box } from "../app/screens.ts";
import { joinBox } from "./first-box.ts";
import MessageBox from "./MessageBox.vue";
import { makeApp } from "./make-app.ts";
import "vant/es/button/index.css";

interface OpenBox {
  box: Box;
  app: App;
  element: HTMLElement;
}

const open: OpenBox[] = [];

export const isBoxOpen = (): boolean => open.length > 0;

function takeAway(): Box | undefined {
  const top = open.pop();
  top?.app.unmount();
  top?.element.remove();
  return top?.box;
}

/** Takes the top box away without an answer, as the back button does. */
export const hideBox = (): void => takeAway()?.dismissed?.();

/** Shows a box over everything else. */
export function showBox(given: Box): void {
  if (open.some(({ box }) => joinBox(box, given))) return;
  const box = shallowReactive(given);
  const element = document.createElement("div");
  const done = (id: string) => {
    const index = open.findIndex((one) => one.element === element);
    if (index < 0) return;
    open.push(...open.splice(index, 1));
    takeAway();
    box.done?.(id);
  };
  const app = makeApp({ render: () => h(MessageBox, { box, onDone: done }) });
  open.push({ box, app, element });
  document.body.append(element);
  app.mount(element);
}
