/** Shows a spinner in the pages until styles and scripts have loaded, which takes seconds on a slow connection. */
import type { Plugin } from "vite";

/* Neutral colours, because the theme isn't known yet. Delayed, so that a fast start doesn't show it. */
const splashMarkup = `<style>
.splash{position:fixed;inset:0;display:flex;align-items:center;justify-content:center;background:#faf7f4}
.splash i{width:36px;height:36px;border:3px solid #8a9099;border-top-color:#0000;border-radius:50%;opacity:0;animation:splash-turn 1s linear infinite,splash-appear .2s .3s forwards}
.reload{position:fixed;inset:0;z-index:1;width:100%;border:0;background:#faf7f4;color:#333;font:600 17px sans-serif}
@keyframes splash-turn{to{transform:rotate(1turn)}}
@keyframes splash-appear{to{opacity:1}}
</style>
<div id="app"><div class="splash"><i></i></div></div>`;

/** Also moves the style sheets behind the spinner: browsers draw nothing until those in the page's head have loaded. */
export const splashScreenPlugin: Plugin = {
  name: "splash-screen",
  transformIndexHtml: {
    order: "post",
    /** Puts the spinner into the page, and the style sheets behind it. */
    handler(html) {
      const styleLinkPattern = /\n\s*<link rel="stylesheet"[^>]*>/g;
      const styleLinks = html.match(styleLinkPattern) ?? [];
      return html
        .replace(styleLinkPattern, "")
        .replace('<div id="app"></div>', () => `${splashMarkup}${styleLinks.join("")}`);
    },
  },
};
