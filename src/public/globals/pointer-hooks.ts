/** Listeners for each touch on the page, called before all others. */
import { IsMobileRuntime } from "../../app/page.ts";

const makeListenerFunctions = (touch: string, mouse: string) => {
  const getEventName = () => (IsMobileRuntime() ? touch : mouse);
  return {
    add: (run: (event: Event) => void): void => document.addEventListener(getEventName(), run, true),
    remove: (run: (event: Event) => void): void => document.removeEventListener(getEventName(), run, true),
  };
};
const pressListeners = makeListenerFunctions("touchstart", "mousedown");
const releaseListeners = makeListenerFunctions("touchend", "mouseup");
export const StartHookMouseDown = pressListeners.add;
export const StopHookMouseDown = pressListeners.remove;
export const StartHookMouseUp = releaseListeners.add;
export const StopHookMouseUp = releaseListeners.remove;
