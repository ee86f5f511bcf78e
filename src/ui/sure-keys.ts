/**
 * Keys count for what was seen, as taps do. Where the cursor has moved by itself, Enter and Space press nothing until the
 * keys have paused; a held key never does.
 */

/** Nobody reads a new button and presses a key within this time. */
const tooSoon = 500;
const pressed = "button, a, select, input, [role=button], [role=radio], [role=checkbox], [role=switch]";

let unseen: Element | null = null;
/** The last key, or the cursor's last move. */
let lastStir = 0;

/** For all that moves the cursor without its user. */
export function moveCursor(to: HTMLElement): void {
  to.focus({ preventScroll: true });
  unseen = to;
  lastStir = performance.now();
}

function guard(event: KeyboardEvent): void {
  const now = performance.now();
  if (now - lastStir >= tooSoon) unseen = null;
  lastStir = now;
  const control = event.target as Element;
  const isPress = (event.key === "Enter" || event.key === " ") && control.matches(pressed);
  if (!isPress || control.matches(":read-write") || !(event.repeat || control === unseen)) return;
  event.preventDefault();
  event.stopPropagation();
}

globalThis.window?.addEventListener("keydown", guard, true);
