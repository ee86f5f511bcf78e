import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

/** The one without a window first: it needs a third of the work. */
const names = ["chromium-headless-shell", "chromium", "chromium-browser", "google-chrome"];

const canRun = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/** The browser that CHROMIUM names, or the first one on PATH. */
export function browserPath(): string | undefined {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? "").split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(canRun);
}
