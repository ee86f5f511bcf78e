// Installs the packages if they are missing or older than package-lock.json.
import { execFileSync } from "node:child_process";
import { existsSync, lstatSync, statSync } from "node:fs";

export function installPackages() {
  // a linked node_modules belongs to another work tree, and npm ci would empty it
  if (lstatSync("node_modules", { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const installed = "node_modules/.package-lock.json";
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync("package-lock.json").mtimeMs) return;
  const npm = process.platform === "win32" ? "npm.cmd" : "npm";
  execFileSync(npm, ["ci", "--include=dev", "--no-audit", "--no-fund"], { stdio: "inherit" });
}
