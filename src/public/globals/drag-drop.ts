/** Creates mouse events from touch events, so that users can drag elements that only handle the mouse. Ignores taps. */
import { IsMobileRuntime } from "../../app/page.ts";

/** Square of the distance in px from which a touch counts as dragging. */
const minDistanceSquared = 16 * 16;

let start: Touch | null = null;
let isDragging = false;

function send(type: string, touch: Touch, target: EventTarget, keys: TouchEvent): boolean {
  const { screenX, screenY, clientX, clientY } = touch;
  const { ctrlKey, altKey, shiftKey, metaKey } = keys;
  const details = { screenX, screenY, clientX, clientY, ctrlKey, altKey, shiftKey, metaKey };
  return target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...details }));
}

const distanceSquared = (a: Touch, b: Touch): number => (a.clientX - b.clientX) ** 2 + (a.clientY - b.clientY) ** 2;

function translate(event: TouchEvent): void {
  const touch = event.changedTouches[0];
  if (!touch || event.touches.length > 1) return;
  if (event.type === "touchstart") {
    start = touch;
    isDragging = false;
  } else if (start && event.type === "touchmove") {
    if (!isDragging && distanceSquared(start, touch) < minDistanceSquared) return;
    if (!isDragging) send("mousedown", start, touch.target, event);
    isDragging = true;
    if (!send("mousemove", touch, touch.target, event)) event.preventDefault();
  } else if (start) {
    if (isDragging) send("mouseup", touch, touch.target, event);
    start = null;
  }
}

const types = ["touchstart", "touchmove", "touchend", "touchcancel"] as const;

export function InstallDragDropEmulator(): void {
  if (!IsMobileRuntime()) return;
  for (const type of types) document.addEventListener(type, translate, { capture: true, passive: false });
}

export function UninstallDragDropEmulator(): void {
  for (const type of types) document.removeEventListener(type, translate, true);
}
