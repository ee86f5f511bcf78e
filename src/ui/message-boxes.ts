import { h, shallowReactive } from "vue";
import type { BoxContent } from "../app/screens.ts";
import { mergeIfSameCause } from "./fallback-box.ts";
import { layers } from "./layers.ts";
import MessageBox from "./MessageBox.vue";
import { makeApp } from "./make-app.ts";
import "vant/es/button/index.css";

const visibleBoxes = new Set<BoxContent>();

/** Shows a box over everything else. */
export function showMessageBox(newBox: BoxContent): void {
  if ([...visibleBoxes].some((box) => mergeIfSameCause(box, newBox))) return;
  const box = shallowReactive(newBox);
  const element = document.createElement("div");
  const removeBox = () => {
    visibleBoxes.delete(box);
    app.unmount();
    element.remove();
  };
  const dismiss = () => {
    removeBox();
    box.dismissed?.();
  };
  const removeLayer = layers.open({
    kind: box.isQuestion ? "question" : "news",
    name: "ShowError",
    close: dismiss,
    element: () => element,
  });
  const onDone = (id: string) => {
    if (!removeLayer()) return;
    removeBox();
    box.done?.(id);
  };
  const app = makeApp({ render: () => h(MessageBox, { box, onDone }) });
  visibleBoxes.add(box);
  document.body.append(element);
  app.mount(element);
}
