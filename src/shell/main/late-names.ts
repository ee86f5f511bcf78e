/**
 * What views of modules share, and the names by which pages and modules of others reach the client. They come after the
 * main list, or before a module that was not built here.
 */
import type { Controllers } from "./controllers.ts";

let coming: Promise<void> | null = null;

/** Once; after a failure whoever needs them next tries again. */
export function publishNames(controllers: Controllers): Promise<void> {
  coming ??= import("./late.ts").then(({ publishLate }) => publishLate(controllers));
  coming.catch(() => {
    coming = null;
  });
  return coming;
}
