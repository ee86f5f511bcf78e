/**
 * Ignores Enter and Space on a control that has just got the focus through `moveFocus`: the user may have meant the control
 * that had the focus before. These keys work again after a pause in the user's typing. Also ignores the repeated events of a
 * key that is held down.
 */

/** Pause in ms after which Enter and Space work again. People need this time to read a new button and press a key. */
const readingTime = 500;
const buttonRoles = ["button", "radio", "checkbox", "switch"].map((role) => `[role=${role}]`).join();
const controls = `button, a, select, input, ${buttonRoles}`;

/** The control that `moveFocus` has focused; null after the pause. */
let guarded: Element | null = null;
/** Time of the last key, or of the last `moveFocus`. */
let lastActivity = 0;

/** Sets the focus when the user hasn't asked for it, for example to a box that has opened. */
export function moveFocus(to: HTMLElement): void {
  to.focus({ preventScroll: true });
  guarded = to;
  lastActivity = performance.now();
}

const isPress = ({ key }: KeyboardEvent): boolean => key === "Enter" || key === " ";

function guard(event: KeyboardEvent): void {
  const now = performance.now();
  if (now - lastActivity >= readingTime) guarded = null;
  lastActivity = now;
  const control = event.target as Element;
  if (!isPress(event) || !control.matches(controls) || control.matches(":read-write")) return;
  if (!event.repeat && control !== guarded) return;
  event.preventDefault();
  event.stopPropagation();
}

/** Browsers turn keys into clicks only for real buttons, not for Vant's cells and switches, which have just a role. */
function clickByKey(event: KeyboardEvent): void {
  const control = event.target as HTMLElement;
  if (!isPress(event) || event.repeat || event.defaultPrevented) return;
  if (!control.matches(buttonRoles) || control.matches("button, input")) return;
  event.preventDefault();
  control.click();
}

globalThis.window?.addEventListener("keydown", guard, true);
globalThis.window?.addEventListener("keydown", clickByKey);
