/**
 * A tap counts for what the finger saw. When a tap changes the screen, the second half of a double tap lands on something
 * that has come under the finger meanwhile: that one is no tap.
 */

/** Nobody reads a new button and taps it within this time. */
const tooSoon = 350;
/** Two halves of a double tap lie about so far from each other at most. */
const spread = 40;
const around = [-spread / 2, 0, spread / 2];

const controls = "button, a, input, textarea, label, [role], .van-cell";
const controlOf = (target: Element): Element => target.closest(controls) ?? target;

const near = { x: 0, y: 0, until: 0, controls: new Set<Element>() };
let isSecondHalf = false;

const controlsAt = (x: number, y: number): Set<Element> =>
  new Set(
    around.flatMap((dx) =>
      around.flatMap((dy) => {
        const found = document.elementFromPoint(x + dx, y + dy);
        return found ? [controlOf(found)] : [];
      }),
    ),
  );

function press({ target, clientX: x, clientY: y, timeStamp }: PointerEvent): void {
  const isNear = timeStamp < near.until && Math.hypot(x - near.x, y - near.y) < spread;
  isSecondHalf = isNear && target instanceof Element && !near.controls.has(controlOf(target));
  if (!isSecondHalf) Object.assign(near, { x, y, controls: controlsAt(x, y) });
}

function tap(event: MouseEvent): void {
  near.until = event.timeStamp + tooSoon;
  if (!isSecondHalf) return;
  isSecondHalf = false;
  event.preventDefault();
  event.stopImmediatePropagation();
}

export function makeTapsSure(): void {
  window.addEventListener("pointerdown", press, true);
  window.addEventListener("click", tap, true);
}
