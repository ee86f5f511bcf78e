/** Listeners for each touch on the page, called before all others. */
import { IsMobileRuntime } from "../../app/page.ts";

const pointer = (touch: string, mouse: string) => {
  const name = () => (IsMobileRuntime() ? touch : mouse);
  return {
    start: (run: (event: Event) => void): void => document.addEventListener(name(), run, true),
    stop: (run: (event: Event) => void): void => document.removeEventListener(name(), run, true),
  };
};
const down = pointer("touchstart", "mousedown");
const up = pointer("touchend", "mouseup");
export const StartHookMouseDown = down.start;
export const StopHookMouseDown = down.stop;
export const StartHookMouseUp = up.start;
export const StopHookMouseUp = up.stop;
