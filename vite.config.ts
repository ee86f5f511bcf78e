import { readdirSync, readFileSync } from "node:fs";
import { resolve } from "node:path";
import vue from "@vitejs/plugin-vue";
import { defineConfig, type Plugin } from "vite";
import { asScript, scriptOf } from "./scripts/as-script.ts";
import { buildIdMark } from "./scripts/build-id.ts";
import { countedLoops } from "./scripts/counted-loops.ts";
import { oneIconSheet } from "./scripts/icon-sheet.ts";
import { languagePacks } from "./scripts/language-packs.ts";
import { includeOwnFile, lazyLoading } from "./scripts/lazy-loading.ts";
import { showOpening } from "./scripts/opening.ts";
import { fetchRequests, requestsMark, twoParts } from "./scripts/requests-together.ts";

/** The modules of this build, with what each asks first: the answer need not wait for the module's script. */
function ownModules(): Record<string, string> {
  const modules = readdirSync("modules").map((folder) => {
    const { name, prefetch = "" } = JSON.parse(readFileSync(`modules/${folder}/module.json`, "utf8"));
    return [name, prefetch];
  });
  return Object.fromEntries(modules);
}

/** The pages' first lines ask the server while the scripts are loading, so they stand in the page itself. */
const prefetchScript: Plugin = {
  name: "prefetch-script",
  transformIndexHtml: {
    order: "pre",
    async handler(html) {
      const [mark, program] = /\/\* (\S+\.ts) \*\//.exec(html) ?? [];
      if (!mark) return html;
      const values = { OWN_MODULES: ownModules(), REQUESTS_SCRIPT: requestsMark, BUILD_ID: buildIdMark };
      const define = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, JSON.stringify(value)]));
      const code = await scriptOf(resolve(`src/shell/${program}`), define);
      return html.replace(mark, () => code.trim());
    },
  },
};

/** The way out of damaged scripts must not stand in one of them. */
const rescue: Plugin = {
  name: "rescue",
  transformIndexHtml: () => {
    const children = readFileSync("src/shell/boot/rescue.js", "utf8").replace(/^\/\/.*\n/gm, "");
    return [{ tag: "script", children, injectTo: "body" }];
  },
};

/** The icons' font stands in the style sheet; its copy on a foreign host would be asked for by every page. */
const ownIcons: Plugin = {
  name: "own-icons",
  enforce: "pre",
  transform: (code, id) =>
    /vant\W.*\.css/.test(id) ? code.replace(/,\s*url\(\/\/[^)]*\)\s*format\("woff"\)/, "") : undefined,
};

/**
 * Vue lets a listener hear only of events that are younger than itself, and asks the clock on the wall. After that was set
 * back, taps would do nothing until the page begins anew.
 */
const steadyClock: Plugin = {
  name: "steady-clock",
  transform: (code, id) =>
    /@vue\/runtime-dom/.test(id) ? code.replaceAll("Date.now()", "performance.now()") : undefined,
};

const pages: Record<string, string> = {
  login: "mobile/login.html",
  main: "mobile/main.html",
  host: "local_select_host.html",
};

export default defineConfig(({ mode }) => ({
  root: "src/shell",
  publicDir: resolve("public"),
  base: "./",
  plugins: [
    lazyLoading,
    vue(),
    asScript,
    countedLoops,
    ownIcons,
    steadyClock,
    oneIconSheet,
    prefetchScript,
    rescue,
    languagePacks(resolve("lpk")),
    showOpening,
    fetchRequests,
  ],
  define: { __VUE_OPTIONS_API__: "false", __VUE_PROD_DEVTOOLS__: "false" },
  build: {
    outDir: resolve("dist"),
    emptyOutDir: false,
    assetsDir: "mobile/assets",
    target: "es2022",
    modulePreload: includeOwnFile,
    rolldownOptions: {
      input: `src/shell/${pages[mode] ?? pages.main}`,
      output: mode === "main" ? { codeSplitting: { groups: twoParts() } } : {},
    },
  },
}));
