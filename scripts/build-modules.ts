/** Builds business modules as classic scripts. They share Vue, Vant and the public API with the page. */
import { existsSync } from "node:fs";
import { cp, readFile, writeFile } from "node:fs/promises";
import { dirname, join, resolve, sep } from "node:path";
import vue from "@vitejs/plugin-vue";
import { build, type Plugin, type Rolldown } from "vite";
import { isForDevelopment } from "../server/client-folder.ts";
import { withBuildId } from "../src/app/build-files.ts";
import { once } from "../src/core/shared-work.ts";
import { buildIdPlaceholder } from "./build-id.ts";
import { readPackFolder, writePack } from "./language-packs.ts";
import { listFolders } from "./list-folders.ts";

/** Imports that the page provides, with the names of its globals. */
const globalNameByImport: Record<string, string> = {
  vue: "Vue",
  vant: "vant",
  "#records": "mobileRecords",
  "#client": "mobileClient",
  "#forms": "mobileForms",
};

/** Refuses imports that would copy Vue, the shell or another module into the script: a copy has its own state. */
const makeImportCheck = (folder: string): Plugin => ({
  name: "only-shared",
  enforce: "pre",
  async resolveId(source, importer, options) {
    if (/^vant\//.test(source)) this.error(`${importer}: import from "vant", not from ${source}`);
    if (!importer || source in globalNameByImport) return null;
    const resolvedImport = await this.resolve(source, importer, { ...options, skipSelf: true });
    if (resolvedImport?.id.startsWith(resolve("src") + sep)) {
      this.error(
        `${importer}: ${source} belongs to the shell; import from ${Object.keys(globalNameByImport).join(", ")}`,
      );
    }
    const ownFolder = resolve(folder) + sep;
    if (resolvedImport?.id.startsWith(dirname(resolve(folder)) + sep) && !resolvedImport.id.startsWith(ownFolder)) {
      this.error(
        `${importer}: ${source} belongs to another module; ask it through models(), and import only its types`,
      );
    }
    if (
      resolvedImport &&
      !resolvedImport.id.startsWith(ownFolder) &&
      /node_modules\/(vue|vant|@vue)\//.test(resolvedImport.id)
    ) {
      this.error(`${importer}: ${source} would bring a copy of its own`);
    }
    return resolvedImport;
  },
});

/** Returns the names that modules can import, by the file in `src/public`. */
const loadPublicApiNames = once(async (): Promise<Record<string, string[]>> => {
  const publicFiles = ["vue", "records", "client", "forms"].map((file) => resolve(`src/public/${file}.ts`));
  const buildResult = await build({
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    build: {
      write: false,
      lib: { entry: publicFiles, formats: ["es"] },
      rolldownOptions: { external: (id) => !id.endsWith(".ts"), checks: { pluginTimings: false } },
    },
  });
  const [{ output }] = buildResult as Rolldown.RolldownOutput[] as [Rolldown.RolldownOutput];
  const entryChunks = output.filter((file) => file.type === "chunk").filter(({ isEntry }) => isEntry);
  return Object.fromEntries(entryChunks.map((file) => [file.name, file.exports]));
});

/** Refuses names that the page doesn't provide: they would be undefined in the browser. */
const publicNamesCheck: Plugin = {
  name: "only-provided-names",
  enforce: "post",
  async transform(code) {
    const publicNamesByFile = await loadPublicApiNames();
    for (const node of this.parse(code).body) {
      if (node.type !== "ImportDeclaration") continue;
      const publicNames = publicNamesByFile[node.source.value.replace("#", "")];
      for (const specifier of publicNames ? node.specifiers : []) {
        if (specifier.type !== "ImportSpecifier" || specifier.imported.type !== "Identifier") continue;
        const { name } = specifier.imported;
        if (!publicNames!.includes(name))
          this.error(`${node.source.value} has no "${name}". "npm run check" lists all missing names`);
      }
    }
  },
};

/** Puts a view's styles into its script, so that they load together. */
const inlineStylesPlugin: Plugin = {
  name: "style-in-script",
  enforce: "post",
  generateBundle(_, bundle) {
    let style = "";
    for (const [name, file] of Object.entries(bundle)) {
      if (file.type !== "asset" || !name.endsWith(".css")) continue;
      style += file.source;
      delete bundle[name];
    }
    if (style === "") return;
    const styleInsertionCode = `document.head.append(Object.assign(document.createElement("style"),{textContent:${JSON.stringify(style)}}));`;
    for (const file of Object.values(bundle)) if (file.type === "chunk") file.code = styleInsertionCode + file.code;
  },
};

/** Code that passes a module's entry or texts to the page (load-modules.ts), which runs the entry when it is the module's turn. */
const makeModuleRegistrationScript = (module: string, part: string, code: string): string =>
  `mobileModule(${JSON.stringify(module)},{${part}:${code}});\n`;

const makeModuleRegistrationPlugin = (module: string): Plugin => ({
  name: "entry-in-function",
  enforce: "post",
  generateBundle(_, bundle) {
    for (const file of Object.values(bundle)) {
      if (file.type === "chunk") file.code = makeModuleRegistrationScript(module, "run", `(()=>{${file.code}\n})`);
    }
  },
});

const insertBuildIdPlaceholder = (path: string): string => withBuildId(path, buildIdPlaceholder);

/** Content of `entry.js`, which pages run for modules that they don't know. */
const emptyEntryScript = "// This module is part of another build than the page, so the page does without it.\n";

async function buildScript(
  folder: string,
  source: string,
  target: string,
  scriptName: string,
  extraPlugins: Plugin[] = [],
): Promise<void> {
  await build({
    configFile: false,
    logLevel: "warn",
    publicDir: false,
    plugins: [makeImportCheck(folder), publicNamesCheck, vue(), inlineStylesPlugin, ...extraPlugins],
    define: { "process.env.NODE_ENV": '"production"' },
    build: {
      outDir: target,
      emptyOutDir: false,
      target: "es2022",
      // inside the script, because a file of its own would have another name after the build's id is inserted
      sourcemap: isForDevelopment && "inline",
      lib: {
        entry: join(folder, source),
        name: "businessModule",
        formats: ["iife"],
        fileName: () => insertBuildIdPlaceholder(`${scriptName}.js`),
      },
      rolldownOptions: {
        external: Object.keys(globalNameByImport),
        // every log message fails the build, and this one appears on a slow machine
        checks: { pluginTimings: false },
        // the plugins above write into this first line, which source maps expect to be there
        output: { globals: globalNameByImport, extend: true, postBanner: "\n" },
        onLog(_level, log) {
          throw new Error(`${folder}: ${log.message}`);
        },
      },
    },
  });
}

async function copyIfExists(source: string, target: string): Promise<void> {
  if (existsSync(source)) await cp(source, target, { recursive: true });
}

export async function buildModule(folder: string, outputFolder: string): Promise<void> {
  const { name, view } = JSON.parse(await readFile(join(folder, "module.json"), "utf8")) as {
    name: string;
    view?: string;
  };
  const moduleOutputFolder = join(outputFolder, "DRes/Plugin", name, "fend");
  await buildScript(folder, "entry.ts", join(moduleOutputFolder, "mobile/js"), "module", [
    makeModuleRegistrationPlugin(name),
  ]);
  if (view) await buildScript(folder, "view.ts", join(moduleOutputFolder, "mobile/js/view"), view);
  for (const locale of await listFolders(join(folder, "lpk"))) {
    const [pack, packFolder] = [
      await readPackFolder(join(folder, "lpk", locale)),
      join(moduleOutputFolder, "lpk", locale),
    ];
    // third-party code reads this file
    await writePack(join(packFolder, "main.json"), pack);
    await writeFile(
      join(packFolder, insertBuildIdPlaceholder("main.js")),
      makeModuleRegistrationScript(name, "texts", JSON.stringify(pack)),
    );
  }
  await writeFile(join(moduleOutputFolder, "mobile/js/entry.js"), emptyEntryScript);
  await copyIfExists(join(folder, "config"), join(moduleOutputFolder, "config"));
}

/** Builds all modules of a folder in parallel. */
export async function buildModules(root: string, outputFolder: string): Promise<void> {
  const names = await listFolders(root).catch(() => []);
  await Promise.all(names.map((name) => buildModule(resolve(root, name), resolve(outputFolder))));
}
