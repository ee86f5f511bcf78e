/** What the main list does without. Each comes once; after a failure whoever needs it next tries again. */
import { once } from "../../core/shared-work.ts";
import type { Controllers } from "./controllers.ts";

/** Views of modules wait for it. */
export const loadSharedLibraries = once(async () => (await import("./shared-libraries.ts")).exposeSharedLibraries());

/** The names by which pages and modules of others reach the client: they come last, or before such a module. */
export const loadThirdPartyGlobals = once(async (controllers: Controllers) => {
  // its largest part by itself: somebody may be typing by now
  await import("../../discussion/markdown.ts");
  (await import("./third-party-globals.ts")).exposeThirdPartyGlobals(controllers);
});
