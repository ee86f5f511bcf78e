/** Combines a page's SVG icons into one picture, because browsers need time to set up each SVG. */
import { readFileSync } from "node:fs";
import { dirname, resolve } from "node:path";
import type { Plugin } from "vite";

const side = 256;
/** Distance between the left edges of two icons. It leaves a gap: rounded positions would show parts of a neighbour. */
const step = side + 32;
const rule = /(\.icon-[\w-]+) \{\s*--icon: url\("([^"]+\.svg)"\);\s*\}\s*/g;

/** The content of an icon's `<svg>` element. */
function drawing(file: string): string {
  const [, content] = /^<svg [^>]*viewBox="0 0 256 256"[^>]*>(.*)<\/svg>\s*$/s.exec(readFileSync(file, "utf8")) ?? [];
  if (content === undefined) throw new Error(`${file} is no icon of ${side} by ${side}`);
  return content;
}

export function iconSheet(css: string, folder: string): string {
  const icons = [...css.matchAll(rule)].map(([, selector, file]) => ({ selector, file: resolve(folder, file!) }));
  const width = step * icons.length - (step - side);
  const drawings = icons.map(({ file }, index) => `<g transform="translate(${index * step})">${drawing(file)}</g>`);
  // iPhones round the picture's size; if it kept its proportions, parts of neighbouring icons would show
  const head = `xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${side}" preserveAspectRatio="none"`;
  const svg = `<svg ${head}>${drawings.join("")}</svg>`;
  const picture = `url("data:image/svg+xml,${svg.replaceAll('"', "'").replace(/[<>#%]/g, encodeURIComponent)}")`;
  const places = icons.map(
    ({ selector }, index) => `${selector} { -webkit-mask-position: ${((index * step) / (width - side)) * 100}% 0; }`,
  );
  // only prefixed properties, which all browsers know: with the others, the large picture would be in the file twice
  return `${css.replace(rule, "")}
${icons.map(({ selector }) => selector).join()} {
  -webkit-mask-image: ${picture};
  -webkit-mask-size: ${(width / side) * 100}% 100%;
}
${places.join("\n")}`;
}

export const iconSheetPlugin: Plugin = {
  name: "one-icon-sheet",
  enforce: "pre",
  transform: (code, id) => (/\/ui\/style\/icons[\w-]*\.css$/.test(id) ? iconSheet(code, dirname(id)) : undefined),
};
