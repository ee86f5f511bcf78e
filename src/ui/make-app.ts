import { createApp } from "vue";
import { rethrowLater } from "../core/rethrow.ts";

/** What fails at a tap or while a view is drawn reaches the page's error handler: Vue itself tells only the console. */
export const makeApp: typeof createApp = (...given) => {
  const app = createApp(...given);
  app.config.errorHandler = rethrowLater;
  return app;
};
