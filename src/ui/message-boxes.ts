import { type App, createApp, h } from "vue";
import type { Box } from "../app/screens.ts";
import MessageBox from "./MessageBox.vue";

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

const isNotice = ({ secret, buttons = [] }: Box): boolean => !secret && buttons.length < 2;

/** Two lists that fail for the same reason say so once. */
function joinsOpenBox(box: Box): boolean {
  const isSame = ({ box: one }: OpenBox) =>
    isNotice(one) && one.title === box.title && one.markup === box.markup && one.detail === box.detail;
  const same = isNotice(box) ? open.find(isSame)?.box : undefined;
  if (!same) return false;
  const { done, dismissed } = same;
  same.done = (id) => {
    done?.(id);
    box.done?.(id);
  };
  same.dismissed = () => {
    dismissed?.();
    box.dismissed?.();
  };
  return true;
}

/** Shows a box over everything else. */
export function showBox(box: Box): void {
  if (joinsOpenBox(box)) return;
  const element = document.createElement("div");
  const done = (id: string) => {
    const index = open.findIndex((one) => one.element === element);
    if (index < 0) return;
    open.push(...open.splice(index, 1));
    takeAway();
    box.done?.(id);
  };
  const app = createApp({ render: () => h(MessageBox, { box, onDone: done }) });
  open.push({ box, app, element });
  document.body.append(element);
  app.mount(element);
}
