/** Listeners for each touch on the page, called before all others. */
import { IsMobileRuntime } from "../../app/page.ts";

const makeListenerFunctions = (touch: string, mouse: string) => {
  const getEventName = () => (IsMobileRuntime() ? touch : mouse);
  return {
    start: (run: (event: Event) => void): void => document.addEventListener(getEventName(), run, true),
    stop: (run: (event: Event) => void): void => document.removeEventListener(getEventName(), run, true),
  };
};
const pressListeners = makeListenerFunctions("touchstart", "mousedown");
const releaseListeners = makeListenerFunctions("touchend", "mouseup");
export const StartHookMouseDown = pressListeners.start;
export const StopHookMouseDown = pressListeners.stop;
export const StartHookMouseUp = releaseListeners.start;
export const StopHookMouseUp = releaseListeners.stop;
