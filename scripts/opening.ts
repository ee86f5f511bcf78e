/** Something moves before styles and scripts have come: on a slow line they take seconds. */
import type { Plugin } from "vite";

/* Its colours are those of no theme: which one it will be isn't known yet. A quick start never shows it. */
const opening = `<style>
.opening{position:fixed;inset:0;display:flex;align-items:center;justify-content:center;background:#faf7f4}
.opening i{width:36px;height:36px;border:3px solid #8a9099;border-top-color:#0000;border-radius:50%;opacity:0;animation:opening-turn 1s linear infinite,opening-come .2s .3s forwards}
.again{position:fixed;inset:0;z-index:1;width:100%;border:0;background:#faf7f4;color:#333;font:600 17px sans-serif}
@keyframes opening-turn{to{transform:rotate(1turn)}}
@keyframes opening-come{to{opacity:1}}
</style>
<div id="app"><div class="opening"><i></i></div></div>`;

/** Browsers draw nothing before the style sheets in a page's head: there they would hold up the opening, too. */
export const showOpening: Plugin = {
  name: "opening",
  transformIndexHtml: {
    order: "post",
    handler(html) {
      const sheet = /\n\s*<link rel="stylesheet"[^>]*>/g;
      const sheets = html.match(sheet) ?? [];
      return html.replace(sheet, "").replace('<div id="app"></div>', () => `${opening}${sheets.join("")}`);
    },
  },
};
