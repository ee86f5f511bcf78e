import { h, shallowReactive } from "vue";
import type { Box } from "../app/screens.ts";
import { mergeBox } from "./fallback-box.ts";
import { layers } from "./layers.ts";
import MessageBox from "./MessageBox.vue";
import { makeApp } from "./make-app.ts";
import "vant/es/button/index.css";

const open = new Set<Box>();

/** Shows a box over everything else. */
export function showBox(given: Box): void {
  if ([...open].some((box) => mergeBox(box, given))) return;
  const box = shallowReactive(given);
  const element = document.createElement("div");
  const unmount = () => {
    open.delete(box);
    app.unmount();
    element.remove();
  };
  const close = () => {
    unmount();
    box.dismissed?.();
  };
  const remove = layers.open({
    kind: box.isQuestion ? "question" : "news",
    name: "ShowError",
    close,
    element: () => element,
  });
  const onDone = (id: string) => {
    if (!remove()) return;
    unmount();
    box.done?.(id);
  };
  const app = makeApp({ render: () => h(MessageBox, { box, onDone }) });
  open.add(box);
  document.body.append(element);
  app.mount(element);
}
