import { createApp } from "vue";
import { rethrowLater } from "../core/rethrow.ts";

/**
 * Hides `compositionstart` from Vue and Vant, so that `v-model` also updates during IME input. To detect IME input, listen
 * to `compositionupdate`.
 */
globalThis.window?.addEventListener("compositionstart", (event) => event.stopPropagation(), true);

/** Like Vue's `createApp`, but errors reach the page's error handler; Vue only writes them to the console. */
export const makeVueApp: typeof createApp = (...createArguments) => {
  const app = createApp(...createArguments);
  app.config.errorHandler = rethrowLater;
  return app;
};
