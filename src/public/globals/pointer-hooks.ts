/** Listeners for each touch on the page, called before all others. */
import { IsMobileRuntime } from "../../app/page.ts";

const makePointerHooks = (touch: string, mouse: string) => {
  const getEventName = () => (IsMobileRuntime() ? touch : mouse);
  return {
    start: (run: (event: Event) => void): void => document.addEventListener(getEventName(), run, true),
    stop: (run: (event: Event) => void): void => document.removeEventListener(getEventName(), run, true),
  };
};
const pressHooks = makePointerHooks("touchstart", "mousedown");
const releaseHooks = makePointerHooks("touchend", "mouseup");
export const StartHookMouseDown = pressHooks.start;
export const StopHookMouseDown = pressHooks.stop;
export const StartHookMouseUp = releaseHooks.start;
export const StopHookMouseUp = releaseHooks.stop;
