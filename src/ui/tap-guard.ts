/**
 * Ignores taps on a control that has just appeared under the finger, such as the second half of a double tap.
 *
 * After a tap, `detectNewControlAtTappedPoint` notes the time at which another control appears at that point. It runs only
 * when something may have moved controls, so it costs nothing while the page doesn't change.
 */

/** Time in ms that people need to read a new button and tap it. A double tap, also a slow one, is faster. */
const minReadingTimeMs = 600;
/** Replaces `minReadingTimeMs` if a "Back" button has appeared where the user tapped another "Back" button. */
const minMsBetweenBackTaps = 350;
/** Each ignored tap prolongs the block, but at most until this many ms after the control appeared. */
const maxMsIgnoringTaps = 1500;
/** Time in ms after which the last tap is forgotten, unless something has changed under the finger. */
const tapMemoryMs = 10_000;
/** Largest distance in px between the two halves of a double tap. */
const maxTapDistance = 20;

interface Tap {
  x: number;
  y: number;
  control: Element | null;
  /** The control that is at this point now. */
  currentControl: Element | null;
  /** When `currentControl` appeared, or began to slide in. */
  changedAt: number;
  /** End of the block that repeated taps have prolonged. */
  blockedUntil: number;
}
/** The last tap that wasn't ignored; undefined if it is forgotten. */
let lastTap: Tap | undefined;
let tapCheckFrameId = 0;

const pickerWheelSelector = ".van-picker-column";
const controlSelector = "button, a, input, textarea, label, [role], .van-cell";
/** Returns null while a view slides in at this point, because it doesn't react to taps yet. */
function findControlAt(x: number, y: number): Element | null {
  const element = document.elementFromPoint(x, y);
  if (!element || element.matches("html, body, #app") || element.querySelector(":scope > [class*=-enter-active]"))
    return null;
  // a turning wheel moves its items, but stays the same control
  return element.closest(pickerWheelSelector) ?? element.closest(controlSelector) ?? element;
}

const isBackButton = (control: Element | null): boolean => Boolean(control?.querySelector(".icon-back"));

const pageChangeObserver = new MutationObserver(scheduleTappedPointCheck);

function scheduleTappedPointCheck(): void {
  if (lastTap && !tapCheckFrameId) tapCheckFrameId = requestAnimationFrame(detectNewControlAtTappedPoint);
}

function detectNewControlAtTappedPoint(): void {
  cancelAnimationFrame(tapCheckFrameId);
  tapCheckFrameId = 0;
  if (!lastTap) return;
  const now = performance.now();
  const controlAtTap = findControlAt(lastTap.x, lastTap.y);
  // a view can be read while it slides in, so `changedAt` stays when it has arrived
  if (controlAtTap !== lastTap.currentControl && lastTap.currentControl) lastTap.changedAt = now;
  lastTap.currentControl = controlAtTap;
  if (now > lastTap.changedAt + tapMemoryMs) forgetLastTap();
}

function forgetLastTap(): void {
  lastTap = undefined;
  pageChangeObserver.disconnect();
}

function hasControlJustAppearedUnderTap({ clientX, clientY, timeStamp }: MouseEvent): boolean {
  if (!lastTap || Math.max(Math.abs(clientX - lastTap.x), Math.abs(clientY - lastTap.y)) > maxTapDistance) return false;
  // on a busy phone the tap may arrive before the scheduled check
  if (tapCheckFrameId) detectNewControlAtTappedPoint();
  if (!lastTap || lastTap.currentControl === lastTap.control) return false;
  const { control, currentControl, changedAt, blockedUntil } = lastTap;
  const waitMs = isBackButton(control) && isBackButton(currentControl) ? minMsBetweenBackTaps : minReadingTimeMs;
  // `timeStamp` is the time of the tap itself; a busy page handles the event later
  if (timeStamp >= Math.max(changedAt + waitMs, blockedUntil)) return false;
  lastTap.blockedUntil = Math.min(timeStamp + waitMs, changedAt + maxMsIgnoringTaps);
  return true;
}

function ignoreEvent(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

let isTapIgnored = false;
function onMouseDown(event: MouseEvent): void {
  if (!event.isTrusted) return;
  isTapIgnored = hasControlJustAppearedUnderTap(event);
  if (isTapIgnored) {
    // ignoring this event also keeps the focus, and with it the phone's keyboard
    ignoreEvent(event);
    return;
  }
  const { clientX: x, clientY: y, timeStamp } = event;
  const tappedControl = findControlAt(x, y);
  lastTap = { x, y, control: tappedControl, currentControl: tappedControl, changedAt: timeStamp, blockedUntil: 0 };
  pageChangeObserver.observe(document, { subtree: true, childList: true, attributes: true });
}

function onClick(event: MouseEvent): void {
  // `detail` is 0 for clicks by keys and scripts
  if (isTapIgnored && event.isTrusted && event.detail > 0) ignoreEvent(event);
}

export function ignoreTapsOnNewControls(): void {
  window.addEventListener("mousedown", onMouseDown, true);
  window.addEventListener("click", onClick, true);
  // these events can move controls without a change of the DOM; `load` means that a picture has loaded
  for (const eventType of ["load", "scroll", "animationend"])
    document.addEventListener(eventType, scheduleTappedPointCheck, true);
  window.addEventListener("resize", scheduleTappedPointCheck);
  // after scrolling, the user has seen what is under the finger
  for (const eventType of ["pointercancel", "wheel"])
    window.addEventListener(eventType, forgetLastTap, { capture: true, passive: true });
}
