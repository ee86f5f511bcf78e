/** Creates mouse events from touch events, so that users can drag elements that only handle the mouse. Ignores taps. */
import { IsMobileRuntime } from "../../app/page.ts";

/** Square of the distance in px from which a touch counts as dragging. */
const minDragDistanceSquared = 16 * 16;

/**
 * The touch that started the current gesture, or null between gestures. While it is null, moves
 * and ends are ignored.
 */
let firstTouch: Touch | null = null;
let isDragging = false;

function sendMouseEvent(type: string, touch: Touch, target: EventTarget, keys: TouchEvent): boolean {
  const { screenX, screenY, clientX, clientY } = touch;
  const { ctrlKey, altKey, shiftKey, metaKey } = keys;
  const mouseEventOptions = { screenX, screenY, clientX, clientY, ctrlKey, altKey, shiftKey, metaKey };
  return target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...mouseEventOptions }));
}

const squareDistanceBetween = (a: Touch, b: Touch): number =>
  (a.clientX - b.clientX) ** 2 + (a.clientY - b.clientY) ** 2;

/**
 * While more than one finger is down, events are ignored, so scaling with two fingers sends no
 * mouse events.
 */
function sendMatchingMouseEvent(event: TouchEvent): void {
  const touch = event.changedTouches[0];
  if (!touch || event.touches.length > 1) return;
  if (event.type === "touchstart") {
    firstTouch = touch;
    isDragging = false;
  } else if (firstTouch && event.type === "touchmove") {
    if (!isDragging && squareDistanceBetween(firstTouch, touch) < minDragDistanceSquared) return;
    // The press is sent late but with the position of the first touch. For a finger that goes from
    // x = 0 to 10 and 20, nothing is sent at 10 (100 < 256); at 20 (400) a mousedown at 0 and a
    // mousemove at 20 follow.
    if (!isDragging) sendMouseEvent("mousedown", firstTouch, touch.target, event);
    isDragging = true;
    // dispatchEvent returns false if a mouse handler has called preventDefault. Passing this on to
    // the touch event stops the page from scrolling, which requires the listeners to be registered
    // with passive: false.
    if (!sendMouseEvent("mousemove", touch, touch.target, event)) event.preventDefault();
  } else if (firstTouch) {
    if (isDragging) sendMouseEvent("mouseup", touch, touch.target, event);
    firstTouch = null;
  }
}

const touchEventTypes = ["touchstart", "touchmove", "touchend", "touchcancel"] as const;

export function InstallDragDropEmulator(): void {
  if (!IsMobileRuntime()) return;
  for (const type of touchEventTypes)
    document.addEventListener(type, sendMatchingMouseEvent, { capture: true, passive: false });
}

export function UninstallDragDropEmulator(): void {
  // Removal finds a listener by type, function and capture flag, so true has to match the flag
  // used at registration.
  for (const type of touchEventTypes) document.removeEventListener(type, sendMatchingMouseEvent, true);
}
