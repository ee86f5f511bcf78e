/** Combines a page's SVG icons into one picture, because browsers need time to set up each SVG. */
import { readFileSync } from "node:fs";
import { dirname, resolve } from "node:path";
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
  background-color: currentColor;
}
${iconPositionCssRules.join("\n")}`;
}

export const iconSheetPlugin: Plugin = {
  name: "one-icon-sheet",
  enforce: "pre",
  transform: (code, id) => (/\/ui\/style\/icons[\w-]*\.css$/.test(id) ? combineIcons(code, dirname(id)) : undefined),
};
