/** Builds dist/, the files for a company's web server: pages, language packs and business modules. */
import { existsSync } from "node:fs";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { build } from "vite";
import { pagePolicy } from "../server/page-policy.ts";
import { defaultSettings, type Settings } from "../src/app/settings.ts";
import { insertBuildId } from "./build-id.ts";
import { buildModules } from "./build-modules.ts";
import { keepPreviousChunks } from "./keep-previous-chunks.ts";
import { writeManifests } from "./manifests.ts";

const fresh = resolve(`build/fresh-${process.pid}`);

/** Replaces the whole folder at once, so that a running server never serves half a build. */
async function replace(target: string, source: string): Promise<void> {
  const old = `${source}-old`;
  await mkdir(dirname(resolve(target)), { recursive: true });
  await rename(target, old).catch(() => {});
  await rename(source, target);
  await rm(old, { recursive: true, force: true });
}

/** The company's own settings.json in the project's folder overrides the defaults; no build writes to it. */
async function readSettings(): Promise<Settings> {
  if (!existsSync("settings.json")) return defaultSettings;
  try {
    return { ...defaultSettings, ...JSON.parse(await readFile("settings.json", "utf8")) };
  } catch (cause) {
    throw new Error("settings.json can't be read", { cause });
  }
}

/** The policy depends on the pages' inline scripts and on the map's hosts. */
async function writeSettingsAndPolicy(folder: string, settings: Settings): Promise<void> {
  const pages = await Promise.all(["login.html", "main.html"].map((name) => readFile(`${folder}/${name}`, "utf8")));
  await writeFile(`${folder}/settings.json`, `${JSON.stringify(settings, null, 2)}\n`);
  await writeFile(`${folder}/policy.txt`, `${pagePolicy(pages.join(""), settings)}\n`);
}

try {
  const settings = await readSettings();
  // separate builds keep the login page small: it shares no script with the main page
  for (const mode of ["main", "login", "host"])
    await build({ mode, logLevel: "warn", build: { outDir: `${fresh}/dist` } });
  await buildModules("modules", `${fresh}/dist`);
  await insertBuildId(`${fresh}/dist`);
  await writeSettingsAndPolicy(`${fresh}/dist/mobile`, settings);
  await writeManifests(`${fresh}/dist`);
  await keepPreviousChunks("dist", `${fresh}/dist`);
  await replace("dist", `${fresh}/dist`);
  if (process.argv.includes("--samples")) {
    await buildModules("e2e/modules", `${fresh}/e2e`);
    await writeManifests(`${fresh}/e2e`);
    await replace("build/e2e", `${fresh}/e2e`);
  }
} finally {
  // after a failed build, other modules may still be writing into the folder
  await rm(fresh, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
}
