/** Finds the browser for the tests, and a Chinese font, because some tests count lines. On Debian it installs what is missing. */
import { execFileSync, spawnSync } from "node:child_process";
import { browserPath } from "../e2e/browser.ts";

/**
 * `fc-list` prints nothing when no font matches, and a missing `fc-list` gives null: both count as
 * no font. Other systems than Linux pass unasked.
 */
const hasChineseFont = () =>
  process.platform !== "linux" || Boolean(spawnSync("fc-list", [":lang=zh"], { encoding: "utf8" }).stdout);

const missingPackages = [
  ...(browserPath() ? [] : ["chromium-headless-shell"]),
  ...(hasChineseFont() ? [] : ["fontconfig", "fonts-noto-cjk"]),
];
if (missingPackages.length > 0) {
  const isRoot = process.getuid?.() === 0;
  // Installing takes root and `apt-get`. Without either, the message names the packages and the
  // script fails.
  if (!isRoot || spawnSync("which", ["apt-get"]).status !== 0) {
    console.error(
      `The browser tests need Chromium and a Chinese font. Install them (Debian: apt-get install ${missingPackages.join(" ")}), or name the browser in CHROMIUM.`,
    );
    process.exit(1);
  }
  // The output of `apt-get` is dropped, so that stdout holds nothing but the path printed at the
  // end. Its errors still show.
  const quietOptions = { stdio: ["ignore", "ignore", "inherit"] as ["ignore", "ignore", "inherit"] };
  execFileSync("apt-get", ["update"], quietOptions);
  execFileSync("apt-get", ["install", "-y", "--no-install-recommends", ...missingPackages], {
    ...quietOptions,
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
}
// Asked again, because the browser may only just have been installed.
console.log(browserPath());
