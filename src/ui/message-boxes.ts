/*
 * Mounts each message box as its own Vue app in a new element at the end of the body, and
 * registers it as a layer. A choice inside the box ends in `done`, while closing the layer ends in
 * `dismissed`. Both ways take the box out of the set that new boxes are first merged against.
 */
import { h, shallowReactive } from "vue";
import type { BoxContent } from "../app/page-ui.ts";
import { mergeBoxesWithSameCause } from "./fallback-box.ts";
import { layers } from "./layers.ts";
import MessageBox from "./MessageBox.vue";
import { makeVueApp } from "./make-app.ts";
import "vant/es/button/index.css";

const visibleBoxes = new Set<BoxContent>();

/** Shows a box over everything else. */
export function showMessageBox(newBox: BoxContent): void {
  if ([...visibleBoxes].some((box) => mergeBoxesWithSameCause(box, newBox))) return;
  // The set keeps this reactive wrapper, so a property changed on a visible box through the set
  // also updates the screen.
  const box = shallowReactive(newBox);
  const boxElement = document.createElement("div");
  const removeBox = () => {
    visibleBoxes.delete(box);
    app.unmount();
    boxElement.remove();
  };
  const dismiss = () => {
    removeBox();
    box.dismissed?.();
  };
  const removeLayer = layers.open({
    kind: box.isQuestion ? "question" : "news",
    name: "ShowError",
    close: dismiss,
    element: () => boxElement,
  });
  const onDone = (id: string) => {
    // Without this check, a second call would unmount the app again and run `done` twice.
    if (!removeLayer()) return;
    removeBox();
    box.done?.(id);
  };
  const app = makeVueApp({ render: () => h(MessageBox, { box, onDone }) });
  visibleBoxes.add(box);
  document.body.append(boxElement);
  app.mount(boxElement);
}
