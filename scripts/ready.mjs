// Installs the packages when they are missing or older than their list.
import { execFileSync } from "node:child_process";
import { existsSync, lstatSync, statSync } from "node:fs";

export function ready() {
  // a linked folder belongs to another tree: npm would empty it there
  if (lstatSync("node_modules", { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const installed = "node_modules/.package-lock.json";
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync("package-lock.json").mtimeMs) return;
  const npm = process.platform === "win32" ? "npm.cmd" : "npm";
  execFileSync(npm, ["ci", "--include=dev", "--no-audit", "--no-fund"], { stdio: "inherit" });
}
