import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

/** Programs to look for. The headless shell is first, because it needs a third of the processor time. */
const names = ["chromium-headless-shell", "chromium", "chromium-browser", "google-chrome"];

const canRun = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/** Returns the path in the environment variable CHROMIUM, or the first browser on PATH. */
export function browserPath(): string | undefined {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? "").split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(canRun);
}
