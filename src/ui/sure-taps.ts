/**
 * Enter and Space tap, too: also on what only says that it is a control, such as Vant's cells and switches.
 *
 * A tap counts for what the finger saw. What comes under a finger that has just tapped, however late, takes no tap before
 * anybody can have read it: until then a shield lies over it. A busy phone lays it too late: then the tap itself is stopped.
 */

/** Nobody reads a new button and taps it within this time. */
const tooSoon = 500;
/** Back, and back again, needs no reading. */
const tooSoonInTitle = 350;
/** Whoever still taps after this means it: back, and back again. */
const longEnough = 1500;
/** Nobody waits longer for an answer with the finger over it. */
const patience = 10_000;
/** The second half of a double tap lies at most so far beside the first: as far as the shield reaches. */
const reach = 20;
const around = [-reach, 0, reach];

const shield = Object.assign(document.createElement("div"), {
  className: "tap-shield",
  hidden: true,
  // the cursor stays where it is, and with it a phone's keyboard
  onmousedown: () => false,
});

/** A wheel that turns is still the same one. */
const wheel = ".van-picker-column";
const controls = "button, a, input, textarea, label, [role], .van-cell";
/** null while something slides there: it takes no taps yet, but is seen as it comes. */
function controlAt(x: number, y: number): Element | null {
  const found = document.elementsFromPoint(x, y).find((one) => one !== shield);
  if (!found || found.matches("html, body, #app") || found.querySelector(":scope > [class*=-enter-active]"))
    return null;
  return found.closest(wheel) ?? found.closest(controls) ?? found;
}

/** The last tap that counted. */
interface Tap {
  x: number;
  y: number;
  /** What the finger saw. */
  seen: Set<Element | null>;
  /** How long something new takes no tap there. */
  wait: number;
  /** What lies there now. */
  below: Element | null;
  /** When that began to come, and until when it takes no tap. */
  since: number;
  end: number;
}
let last: Tap | undefined;
let nextLook = 0;

/** Whether something lies there that a finger can't have meant at that time. */
function isUnread(tap: Tap, at: number): boolean {
  const below = controlAt(tap.x, tap.y);
  // at the edge of the screen the finger has seen nothing, too
  const isNew = !below || !tap.seen.has(below);
  if (isNew && below !== tap.below && tap.below) {
    tap.since = performance.now();
    tap.end = tap.since + tap.wait;
  }
  tap.below = below;
  return isNew && at < tap.end;
}

function look(): void {
  const now = performance.now();
  shield.hidden = !(last && isUnread(last, now));
  if (last && shield.hidden && now > last.since + patience) last = undefined;
  if (last) nextLook = requestAnimationFrame(look);
}

function watch(event: MouseEvent): void {
  // when the finger was there: a busy page hears of it later
  const { clientX: x, clientY: y, detail, isTrusted, target, timeStamp: at } = event;
  // keys and scripts have no finger
  if (!isTrusted || detail === 0) return;
  const isNear = last && Math.max(Math.abs(x - last.x), Math.abs(y - last.y)) <= reach;
  if (last && isNear && (isUnread(last, at) || target === shield)) {
    event.preventDefault();
    event.stopImmediatePropagation();
    // a finger that goes on tapping reads nothing
    last.end = Math.max(last.end, Math.min(at + last.wait, last.since + longEnough));
    return;
  }
  const seen = new Set(around.flatMap((dx) => around.map((dy) => controlAt(x + dx, y + dy))));
  const wait = (target as Element).closest(".title-bar") ? tooSoonInTitle : tooSoon;
  last = { x, y, seen, wait, below: controlAt(x, y), since: at, end: at + wait };
  shield.hidden = true;
  shield.style.translate = `${x}px ${y}px`;
  cancelAnimationFrame(nextLook);
  nextLook = requestAnimationFrame(look);
}

/** Who scrolls knows what comes under the finger. */
function forget(): void {
  last = undefined;
  shield.hidden = true;
}

const spoken = ["button", "radio", "checkbox", "switch"].map((role) => `[role=${role}]:not(button, input)`).join();
function tapByKey(event: KeyboardEvent): void {
  const control = event.target as HTMLElement;
  const isTap = (event.key === "Enter" || event.key === " ") && !event.repeat && !event.defaultPrevented;
  if (!isTap || !control.matches(spoken)) return;
  event.preventDefault();
  control.click();
}

export function makeTapsSure(): void {
  document.body.append(shield);
  window.addEventListener("click", watch, true);
  for (const type of ["pointercancel", "wheel"])
    window.addEventListener(type, forget, { capture: true, passive: true });
  window.addEventListener("keydown", tapByKey);
}
