/**
 * Ignores Enter and Space on a control that got the focus too recently to be read, and while they are held down. When code
 * has moved the focus, they work again after a pause in the user's typing.
 */

/** Time in ms that people need to read a new button and press a key. */
const readingTime = 500;
const buttonRoles = ["button", "radio", "checkbox", "switch"].map((role) => `[role=${role}]`).join();
const controls = `button, a, select, input, ${buttonRoles}`;

/** The control that code has focused, until the user pauses. */
let unread: Element | null = null;
/** Time of the last key, or of the last `moveFocus`. */
let lastActivity = 0;

/** Sets the focus where the user didn't ask for it. */
export function moveFocus(to: HTMLElement): void {
  to.focus({ preventScroll: true });
  unread = to;
  lastActivity = performance.now();
}

const isPress = ({ key }: KeyboardEvent): boolean => key === "Enter" || key === " ";

function guard(event: KeyboardEvent): void {
  const now = performance.now();
  if (now - lastActivity >= readingTime) unread = null;
  lastActivity = now;
  const control = event.target as Element;
  if (!isPress(event) || !control.matches(controls) || control.matches(":read-write")) return;
  if (!event.repeat && control !== unread) return;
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
