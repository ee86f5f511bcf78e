/**
 * The icons of the main page. Combines SVG icons into one picture, because browsers need time to set up each SVG. Limits the
 * rule for icons to the client's own classes.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import type { Plugin } from "vite";

const iconSize = 256;
/** Distance between the left edges of two icons. It leaves a gap: rounded positions would show parts of a neighbour. */
const iconDistance = iconSize + 32;
const iconRulePattern = /(\.icon-[\w-]+) \{\s*--icon: url\("([^"]+\.svg)"\);\s*\}\s*/g;

/** The content of an icon's `<svg>` element. */
function readIconContent(file: string): string {
  const [, content] = /^<svg [^>]*viewBox="0 0 256 256"[^>]*>(.*)<\/svg>\s*$/s.exec(readFileSync(file, "utf8")) ?? [];
  if (content === undefined) throw new Error(`${file} is no icon of ${iconSize} by ${iconSize}`);
  return content;
}

export function combineIcons(css: string, folder: string): string {
  const icons = [...css.matchAll(iconRulePattern)].map(([, selector, file]) => ({
    selector,
    file: resolve(folder, file!),
  }));
  const sheetWidth = iconDistance * icons.length - (iconDistance - iconSize);
  const drawings = icons.map(
    ({ file }, index) => `<g transform="translate(${index * iconDistance})">${readIconContent(file)}</g>`,
  );
  // iPhones round the picture's size; if it kept its proportions, parts of neighbouring icons would show
  const svgAttributes = `xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${sheetWidth} ${iconSize}" preserveAspectRatio="none"`;
  const svg = `<svg ${svgAttributes}>${drawings.join("")}</svg>`;
  const pictureUrl = `url("data:image/svg+xml,${svg.replaceAll('"', "'").replace(/[<>#%]/g, encodeURIComponent)}")`;
  const iconPositionCssRules = icons.map(
    ({ selector }, index) =>
      `${selector} { -webkit-mask-position: ${((index * iconDistance) / (sheetWidth - iconSize)) * 100}% 0; }`,
  );
  // only prefixed properties, which all browsers know: with the others, the large picture would be in the file twice
  return `${css.replace(iconRulePattern, "")}
${icons.map(({ selector }) => selector).join()} {
  -webkit-mask-image: ${pictureUrl};
  -webkit-mask-size: ${(sheetWidth / iconSize) * 100}% 100%;
}
${iconPositionCssRules.join("\n")}`;
}

/** Returns the classes that have an icon in the style sheets and views of the folders. */
function listIconClasses(folders: readonly string[]): string[] {
  const files = folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: "utf8" }).map((name) => join(folder, name)),
  );
  const isOnMainPage = (name: string) => /\.(css|vue)$/.test(name) && !/login-icons|HostForm/.test(name);
  const styles = files.filter(isOnMainPage).map((name) => readFileSync(name, "utf8"));
  const selectors = styles.flatMap((style) => style.match(/[^{}]*(?=\{[^{}]*--icon:)/g) ?? []);
  return [...new Set(selectors.join().match(/\.icon-[\w-]+/g))];
}

/** Third-party modules have classes such as "icon-car", too, for icon fonts of their own. */
const limitToOwnIcons = (css: string): string =>
  css.replace(/\[class\^="icon-"\],\s*\[class\*=" icon-"\]/, () => listIconClasses(["src", "modules"]).join());

export const iconSheetPlugin: Plugin = {
  name: "one-icon-sheet",
  enforce: "pre",
  transform(code, id) {
    if (id.endsWith("/ui/style/icon.css")) return limitToOwnIcons(code);
    return id.endsWith("/ui/style/icons.css") ? combineIcons(code, dirname(id)) : undefined;
  },
};
