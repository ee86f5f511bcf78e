/** Scripts that load after the main list. Each function runs once; after a failure, the next call retries. */
import { once } from "../../core/shared-work.ts";
import type { Controllers } from "./controllers.ts";

/** Loads the libraries that the scripts of modules' views need. */
export const loadSharedLibraries = once(async () => (await import("./shared-libraries.ts")).exposeSharedLibraries());

/** Creates the globals for third-party code. Called after all views have loaded, or before a third-party module runs. */
export const loadThirdPartyGlobals = once(async (controllers: Controllers) => {
  // load the largest chunk separately: one long task would block typing
  await import("../../ui/markdown.ts");
  (await import("./third-party-globals.ts")).exposeThirdPartyGlobals(controllers);
});
