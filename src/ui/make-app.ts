import { createApp } from "vue";
import { rethrowLater } from "../core/rethrow.ts";

/**
 * What stands in a field is its value, also while a word is being composed: Vue and Vant would wait until it is done.
 * Whoever must know of it listens to `compositionupdate`.
 */
globalThis.window?.addEventListener("compositionstart", (event) => event.stopPropagation(), true);

/** What fails at a tap or while a view is drawn reaches the page's error handler: Vue itself tells only the console. */
export const makeApp: typeof createApp = (...given) => {
  const app = createApp(...given);
  app.config.errorHandler = rethrowLater;
  return app;
};
