/** Builds dist/, the files for a company's web server: pages, language packs and business modules. */
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { build } from "vite";
import { makePagePolicy } from "../server/page-policy.ts";
import type { Settings } from "../src/app/settings.ts";
import { buildIdOf, insertBuildId, nameFiles } from "./build-id.ts";
import { buildModules } from "./build-modules.ts";
import { copyAboutTexts, readCompanySettings } from "./company-settings.ts";
import { keepEarlierFiles } from "./keep-earlier-files.ts";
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

/** The policy depends on the pages' inline scripts and on the map's hosts. */
async function writePolicy(folder: string, settings: Settings): Promise<void> {
  const pages = await Promise.all(["login.html", "main.html"].map((name) => readFile(`${folder}/${name}`, "utf8")));
  const policy = makePagePolicy(pages.join(""), settings);
  await writeFile(`${folder}/policy.txt`, `${policy}\n`);
  // nginx includes this file
  await writeFile(`${folder}/policy.conf`, `add_header Content-Security-Policy "${policy}";\n`);
}

const settings = await readCompanySettings().catch(({ message }: Error) => {
  console.error(message);
  process.exit(1);
});
try {
  // separate builds keep the login page small: it shares no script with the main page
  for (const mode of ["main", "login", "host"])
    await build({ mode, logLevel: "warn", build: { outDir: `${fresh}/dist` } });
  await buildModules("modules", `${fresh}/dist`);
  const id = await buildIdOf(`${fresh}/dist`);
  await nameFiles(`${fresh}/dist`, id);
  await insertBuildId(`${fresh}/dist`, id);
  await copyAboutTexts(`${fresh}/dist`);
  await writeFile(`${fresh}/dist/mobile/settings.json`, `${JSON.stringify(settings, null, 2)}\n`);
  await writeManifests(`${fresh}/dist`);
  // after the manifests, because phones don't need it
  await writePolicy(`${fresh}/dist/mobile`, settings);
  await keepEarlierFiles("dist", `${fresh}/dist`);
  await replace("dist", `${fresh}/dist`);
  if (process.argv.includes("--samples")) {
    await buildModules("e2e/modules", `${fresh}/e2e`);
    await nameFiles(`${fresh}/e2e`, id);
    await writeManifests(`${fresh}/e2e`);
    await replace("build/e2e", `${fresh}/e2e`);
  }
} finally {
  // after a failed build, other modules may still be writing into the folder
  await rm(fresh, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
}
