/**
 * Ignores taps on a control that has just appeared under the finger, such as the second half of a double tap.
 *
 * After a tap, `check` notes the time at which another control appears at that point. It runs only when something may have
 * moved controls, so it costs nothing while the page doesn't change.
 */

/** Time in ms that people need to read a new button and tap it. A double tap, also a slow one, is faster. */
const readingTime = 600;
/** Replaces `readingTimeMs` if a "Back" button has appeared where the user tapped another "Back" button. */
const backAgainTime = 350;
/** Each ignored tap prolongs the block, but at most until this many ms after the control appeared. */
const maxBlockTime = 1500;
/** Time in ms after which the last tap is forgotten, unless something has changed under the finger. */
const watchTime = 10_000;
/** Largest distance in px between the two halves of a double tap. */
const maxDistance = 20;

interface Tap {
  x: number;
  y: number;
  control: Element | null;
  /** The control that is at this point now. */
  current: Element | null;
  /** When `current` appeared, or began to slide in. */
  changedAt: number;
  /** End of the block that repeated taps have prolonged. */
  blockedUntil: number;
}
/** The last tap that wasn't ignored; undefined if it is forgotten. */
let last: Tap | undefined;
let pendingCheck = 0;

const wheel = ".van-picker-column";
const controls = "button, a, input, textarea, label, [role], .van-cell";
/** Returns null while a view slides in at this point, because it doesn't react to taps yet. */
function controlAt(x: number, y: number): Element | null {
  const found = document.elementFromPoint(x, y);
  if (!found || found.matches("html, body, #app") || found.querySelector(":scope > [class*=-enter-active]"))
    return null;
  // a turning wheel moves its items, but stays the same control
  return found.closest(wheel) ?? found.closest(controls) ?? found;
}

const isBack = (control: Element | null): boolean => Boolean(control?.querySelector(".icon-back"));

const observer = new MutationObserver(scheduleCheck);

function scheduleCheck(): void {
  if (last && !pendingCheck) pendingCheck = requestAnimationFrame(check);
}

function check(): void {
  cancelAnimationFrame(pendingCheck);
  pendingCheck = 0;
  if (!last) return;
  const now = performance.now();
  const control = controlAt(last.x, last.y);
  // a view can be read while it slides in, so `changedAt` stays when it has arrived
  if (control !== last.current && last.current) last.changedAt = now;
  last.current = control;
  if (now > last.changedAt + watchTime) stopWatching();
}

function stopWatching(): void {
  last = undefined;
  observer.disconnect();
}

function isTooEarly({ clientX, clientY, timeStamp }: MouseEvent): boolean {
  if (!last || Math.max(Math.abs(clientX - last.x), Math.abs(clientY - last.y)) > maxDistance) return false;
  // on a busy phone the tap may arrive before the scheduled check
  if (pendingCheck) check();
  if (!last || last.current === last.control) return false;
  const { control, current, changedAt, blockedUntil } = last;
  const wait = isBack(control) && isBack(current) ? backAgainTime : readingTime;
  // `timeStamp` is the time of the tap itself; a busy page handles the event later
  if (timeStamp >= Math.max(changedAt + wait, blockedUntil)) return false;
  last.blockedUntil = Math.min(timeStamp + wait, changedAt + maxBlockTime);
  return true;
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

let isIgnored = false;
function onMouseDown(event: MouseEvent): void {
  if (!event.isTrusted) return;
  isIgnored = isTooEarly(event);
  if (isIgnored) {
    // ignoring this event also keeps the focus, and with it the phone's keyboard
    ignore(event);
    return;
  }
  const { clientX: x, clientY: y, timeStamp } = event;
  const control = controlAt(x, y);
  last = { x, y, control, current: control, changedAt: timeStamp, blockedUntil: 0 };
  observer.observe(document, { subtree: true, childList: true, attributes: true });
}

function onClick(event: MouseEvent): void {
  // `detail` is 0 for clicks by keys and scripts
  if (isIgnored && event.isTrusted && event.detail > 0) ignore(event);
}

export function installTapGuard(): void {
  window.addEventListener("mousedown", onMouseDown, true);
  window.addEventListener("click", onClick, true);
  // these events can move controls without a change of the DOM; `load` means that a picture has loaded
  for (const type of ["load", "scroll", "animationend"]) document.addEventListener(type, scheduleCheck, true);
  window.addEventListener("resize", scheduleCheck);
  // after scrolling, the user has seen what is under the finger
  for (const type of ["pointercancel", "wheel"])
    window.addEventListener(type, stopWatching, { capture: true, passive: true });
}
