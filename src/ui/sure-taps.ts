/**
 * Enter and Space tap, too: also on what only says that it is a control, such as Vant's cells and switches.
 *
 * A tap counts for what the finger saw. When a tap brings something else under the finger, a shield lies over it for a
 * moment: the second half of a double tap ends there. A busy phone lays it too late: then the tap itself is stopped.
 */

import { Wishes } from "../core/wishes.ts";

/** Nobody reads a new button and taps it within this time. */
const tooSoon = 450;
/** Back, and back again, needs no reading. */
const tooSoonInTitle = 350;
/** Whoever still taps after this means it: back, and back again. */
const longEnough = 1500;
/** The second half of a double tap lies at most so far beside the first: as far as the shield reaches. */
const reach = 20;
const around = [-reach, 0, reach];

const controls = "button, a, input, textarea, label, [role], .van-cell";
function controlAt(x: number, y: number): Element | null {
  const found = document.elementFromPoint(x, y);
  return found?.closest(controls) ?? found;
}

const shield = Object.assign(document.createElement("div"), {
  className: "tap-shield",
  // the cursor stays where it is, and with it a phone's keyboard
  onmousedown: () => false,
});
const taps = new Wishes();
/** What the finger saw, where and when, and until when nothing else there takes a tap. */
let seen = { controls: new Set<Element | null>(), x: 0, y: 0, at: 0, wait: 0 };
let end = 0;

function watch(event: MouseEvent): void {
  // when the finger was there: a busy page hears of it later
  const { clientX: x, clientY: y, detail, isTrusted, target, timeStamp: at } = event;
  // keys and scripts have no finger
  if (!isTrusted || detail === 0) return;
  const isLast = taps.wish();
  const isNear = Math.max(Math.abs(x - seen.x), Math.abs(y - seen.y)) <= reach;
  // a finger that goes on tapping has seen nothing new
  if (target === shield || (at < end && isNear && !seen.controls.has(controlAt(x, y)))) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else {
    const controls = new Set(around.flatMap((dx) => around.map((dy) => controlAt(x + dx, y + dy))));
    const wait = (target as Element).closest(".title-bar") ? tooSoonInTitle : tooSoon;
    seen = { controls, x, y, at, wait };
    shield.remove();
  }
  end = Math.min(at + seen.wait, seen.at + longEnough);
  const look = () => {
    if (!isLast()) return;
    if (performance.now() >= end) {
      shield.remove();
    } else {
      if (!shield.isConnected && !seen.controls.has(controlAt(x, y))) {
        shield.style.translate = `${x}px ${y}px`;
        document.body.append(shield);
      }
      requestAnimationFrame(look);
    }
  };
  requestAnimationFrame(look);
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
  window.addEventListener("click", watch, true);
  window.addEventListener("keydown", tapByKey);
}
