/**
 * Ignores Enter and Space on a control that has just got the focus through `moveFocus`: the user may have meant the control
 * that had the focus before. These keys work again after a pause in the user's typing. Also ignores the repeated events of a
 * key that is held down.
 */

/** Pause in ms after which Enter and Space work again. People need this time to read a new button and press a key. */
const minReadingTimeMs = 500;
const buttonRoleSelector = ["button", "radio", "checkbox", "switch"].map((role) => `[role=${role}]`).join();
const controlSelector = `button, a, select, input, ${buttonRoleSelector}`;

/** The control that `moveFocus` has focused; null after the pause. */
let newlyFocusedControl: Element | null = null;
/** Time of the last key, or of the last `moveFocus`. */
let lastActivityTime = 0;

/** Sets the focus when the user hasn't asked for it, for example to a box that has opened. */
export function moveFocus(element: HTMLElement): void {
  element.focus({ preventScroll: true });
  newlyFocusedControl = element;
  lastActivityTime = performance.now();
}

const isEnterOrSpace = ({ key }: KeyboardEvent): boolean => key === "Enter" || key === " ";

function ignoreEarlyKey(event: KeyboardEvent): void {
  const now = performance.now();
  if (now - lastActivityTime >= minReadingTimeMs) newlyFocusedControl = null;
  lastActivityTime = now;
  const control = event.target as Element;
  if (!isEnterOrSpace(event) || !control.matches(controlSelector) || control.matches(":read-write")) return;
  if (!event.repeat && control !== newlyFocusedControl) return;
  event.preventDefault();
  event.stopPropagation();
}

/** Browsers turn keys into clicks only for real buttons, not for Vant's cells and switches, which have just a role. */
function clickWithKey(event: KeyboardEvent): void {
  const control = event.target as HTMLElement;
  if (!isEnterOrSpace(event) || event.repeat || event.defaultPrevented) return;
  if (!control.matches(buttonRoleSelector) || control.matches("button, input")) return;
  event.preventDefault();
  control.click();
}

globalThis.window?.addEventListener("keydown", ignoreEarlyKey, true);
globalThis.window?.addEventListener("keydown", clickWithKey);
