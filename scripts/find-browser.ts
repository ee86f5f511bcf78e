/** Finds the browser for the tests. On Debian it installs one if there is none. */
import { execFileSync, spawnSync } from "node:child_process";
import { browserPath } from "../e2e/browser.ts";

if (!browserPath()) {
  const isRoot = process.getuid?.() === 0;
  if (!isRoot || spawnSync("which", ["apt-get"]).status !== 0) {
    console.error(
      "The browser tests need Chromium: install it (Debian: apt-get install chromium-headless-shell) or name it in CHROMIUM.",
    );
    process.exit(1);
  }
  const quietOptions = { stdio: ["ignore", "ignore", "inherit"] as ["ignore", "ignore", "inherit"] };
  execFileSync("apt-get", ["update"], quietOptions);
  execFileSync("apt-get", ["install", "-y", "--no-install-recommends", "chromium-headless-shell", "fonts-noto-cjk"], {
    ...quietOptions,
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
}
console.log(browserPath());
