/** Listeners for each touch on the page, called before all others. */
import { IsMobileRuntime } from "../../app/page.ts";

/**
 * The event name is looked up at each call. A listener is therefore removed only if
 * IsMobileRuntime still gives the answer that it gave when the listener was added.
 */
const makeListenerFunctions = (touch: string, mouse: string) => {
  const getEventName = () => (IsMobileRuntime() ? touch : mouse);
  return {
    // `true` selects the capture phase, which runs before listeners on the touched elements.
    // Removal must pass the same function and flag.
    add: (run: (event: Event) => void): void => document.addEventListener(getEventName(), run, true),
    remove: (run: (event: Event) => void): void => document.removeEventListener(getEventName(), run, true),
  };
};
const { add: StartHookMouseDown, remove: StopHookMouseDown } = makeListenerFunctions("touchstart", "mousedown");
const { add: StartHookMouseUp, remove: StopHookMouseUp } = makeListenerFunctions("touchend", "mouseup");

export { StartHookMouseDown, StartHookMouseUp, StopHookMouseDown, StopHookMouseUp };
