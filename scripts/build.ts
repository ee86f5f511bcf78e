/** Builds what a company puts on its server: the pages, the language packs and the business modules. */
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { build } from "vite";
import { pagePolicy } from "../server/page-policy.ts";
import { buildModules } from "./build-modules.ts";
import { keepScripts } from "./keep-scripts.ts";
import { writeManifests } from "./manifests.ts";

const fresh = resolve(`build/fresh-${process.pid}`);

/** Whole folders change places at the end: a failed build leaves the old files, a running server never sees half. */
async function replace(target: string, source: string): Promise<void> {
  const old = `${source}-old`;
  await mkdir(dirname(resolve(target)), { recursive: true });
  await rename(target, old).catch(() => {});
  await rename(source, target);
  await rm(old, { recursive: true, force: true });
}

/** For the company's web server, which sends it with the pages. */
async function writePolicy(folder: string): Promise<void> {
  const [settings, ...pages] = await Promise.all(
    ["settings.json", "login.html", "main.html"].map((name) => readFile(`${folder}/${name}`, "utf8")),
  );
  await writeFile(`${folder}/policy.txt`, `${pagePolicy(pages.join(""), JSON.parse(settings!))}\n`);
}

try {
  // the login page shares nothing with the main page: it must be small
  for (const mode of ["main", "login", "host"])
    await build({ mode, logLevel: "warn", build: { outDir: `${fresh}/dist` } });
  await writePolicy(`${fresh}/dist/mobile`);
  await buildModules("modules", `${fresh}/dist`);
  await writeManifests(`${fresh}/dist`);
  await keepScripts("dist", `${fresh}/dist`);
  await replace("dist", `${fresh}/dist`);
  if (process.argv.includes("--samples")) {
    await buildModules("e2e/modules", `${fresh}/e2e`);
    await writeManifests(`${fresh}/e2e`);
    await replace("build/e2e", `${fresh}/e2e`);
  }
} finally {
  // after a failure other modules may still be writing into it
  await rm(fresh, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
}
