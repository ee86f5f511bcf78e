import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import vue from "@vitejs/plugin-vue";
import { defineConfig, type Plugin } from "vite";
import { bundleScript, importProgramAsTextPlugin } from "./scripts/as-script.ts";
import { buildIdPlaceholder } from "./scripts/build-id.ts";
import { makePackageChangePlugin } from "./scripts/change-package.ts";
import { iconSheetPlugin } from "./scripts/icon-sheet.ts";
import { makeLanguagePackPlugin } from "./scripts/language-packs.ts";
import { lazyLoadingPlugin, modulePreloadOptions } from "./scripts/lazy-loading.ts";
import { listFolders } from "./scripts/list-folders.ts";
import {
  makeChunkGroups,
  requestsChunkPrefetchPlugin,
  requestsViewScriptPlaceholder,
} from "./scripts/requests-chunk.ts";
import { splashScreenPlugin } from "./scripts/splash-screen.ts";
import { wasmLoopLimitPlugin } from "./scripts/wasm-loop-limit.ts";
import type { BuildInfo } from "./src/app/build-files.ts";

/** Names of the modules, each with the request that it needs at start-up: the page sends it before the module's script has loaded. */
async function readStartUpRequests(): Promise<Record<string, string>> {
  const roots = process.argv.includes("--samples") ? ["modules", "e2e/modules"] : ["modules"];
  const listModuleFolders = async (root: string) => (await listFolders(root)).map((name) => `${root}/${name}`);
  const folders = (await Promise.all(roots.map(listModuleFolders))).flat();
  const modules = folders.map((folder) => {
    const { name, prefetch = "" } = JSON.parse(readFileSync(`${folder}/module.json`, "utf8"));
    return [name, prefetch];
  });
  return Object.fromEntries(modules);
}

/** Inlines the script that sends the first requests while the page's other scripts load. */
const prefetchScript: Plugin = {
  name: "prefetch-script",
  transformIndexHtml: {
    order: "pre",
    async handler(html) {
      const [scriptPlaceholder, program] = /\/\* (\S+\.ts) \*\//.exec(html) ?? [];
      if (!scriptPlaceholder) return html;
      const code = await bundleScript(resolve(`src/shell/${program}`));
      const mainPageInfo = { modules: await readStartUpRequests(), requestsScript: requestsViewScriptPlaceholder };
      const info: BuildInfo = { id: buildIdPlaceholder, ...(program!.startsWith("main/") && mainPageInfo) };
      const infoMarkup = `<script type="application/json" id="buildInfo">${JSON.stringify(info)}</script>`;
      return html.replace(
        `<script>${scriptPlaceholder}</script>`,
        () => `${infoMarkup}\n    <script>${code.trim()}</script>`,
      );
    },
  },
};

/** Inlines rescue.js, which must work when all other scripts are damaged. */
const rescuePlugin: Plugin = {
  name: "rescue",
  transformIndexHtml: () => {
    const children = readFileSync("src/shell/boot/rescue.js", "utf8").replace(/^\/\/.*\n/gm, "");
    return [{ tag: "script", children, injectTo: "body" }];
  },
};

/** Removes the address of Vant's icon font on a foreign host: the font is in the style sheet already. */
const localIconFont = makePackageChangePlugin("local-icon-font", "/vant/lib/index.css", (code) =>
  code.replace(/,\s*url\(\/\/[^)]*\)\s*format\("woff"\)/, ""),
);

/**
 * Vue ignores events that are older than their listener, and compares them by the system's clock. If that is set back, taps
 * would do nothing until the page is reloaded.
 */
const monotonicClock = makePackageChangePlugin("monotonic-clock", "/runtime-dom.esm-bundler.js", (code) =>
  code.replaceAll("Date.now()", "performance.now()"),
);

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
    lazyLoadingPlugin,
    vue(),
    importProgramAsTextPlugin,
    wasmLoopLimitPlugin,
    // the other pages have none of Vant's icons
    mode === "main" && localIconFont,
    monotonicClock,
    iconSheetPlugin,
    prefetchScript,
    rescuePlugin,
    makeLanguagePackPlugin(resolve("lpk")),
    splashScreenPlugin,
    requestsChunkPrefetchPlugin,
  ],
  define: { __VUE_OPTIONS_API__: "false", __VUE_PROD_DEVTOOLS__: "false" },
  build: {
    outDir: resolve("dist"),
    emptyOutDir: false,
    assetsDir: "mobile/assets",
    target: "es2022",
    modulePreload: modulePreloadOptions,
    rolldownOptions: {
      input: `src/shell/${pages[mode] ?? pages.main}`,
      // this message would appear on slow machines
      checks: { pluginTimings: false },
      output: mode === "main" ? { codeSplitting: { groups: makeChunkGroups() } } : {},
    },
  },
}));
