// Installs the packages if they are missing or older than package-lock.json.
import { execSync } from "node:child_process";
import { existsSync, lstatSync, statSync } from "node:fs";

// checked on import, because older versions of Node fail before they call `installPackages`, some without a message
const [major, minor] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`This needs Node 20.19 or newer, but runs with ${process.versions.node}`);
  process.exit(1);
}

export function installPackages() {
  // a linked node_modules belongs to another work tree, and npm ci would empty it
  if (lstatSync("node_modules", { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const installed = "node_modules/.package-lock.json";
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync("package-lock.json").mtimeMs) return;
  // in a shell, because Node on Windows refuses to start npm.cmd without one
  execSync("npm ci --include=dev --no-audit --no-fund", { stdio: "inherit" });
}
