/** Builds the files for a web server: pages, language packs and business modules. */
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { build } from "vite";
import { clientFolder, isForDevelopment } from "../server/client-folder.ts";
import { makeContentSecurityPolicy } from "../server/page-policy.ts";
import type { Settings } from "../src/app/settings.ts";
import { computeBuildId, insertBuildIdInFileNames, insertBuildIdInPages } from "./build-id.ts";
import { buildModules } from "./build-modules.ts";
import { copyAboutTexts, readCompanySettings } from "./company-settings.ts";
import { keepEarlierFiles } from "./keep-earlier-files.ts";
import { writeManifests } from "./manifests.ts";

const newBuildFolder = resolve(`build/fresh-${process.pid}`);

/** Replaces the whole folder at once, so that a running server never serves half a build. */
async function replaceFolder(target: string, source: string): Promise<void> {
  const oldFolder = `${source}-old`;
  await mkdir(dirname(resolve(target)), { recursive: true });
  await rename(target, oldFolder).catch(() => {});
  await rename(source, target);
  await rm(oldFolder, { recursive: true, force: true });
}

/** The policy depends on the pages' inline scripts and on the map's hosts. */
async function writeContentSecurityPolicy(folder: string, settings: Settings): Promise<void> {
  const pages = await Promise.all(["login.html", "main.html"].map((name) => readFile(`${folder}/${name}`, "utf8")));
  const policy = makeContentSecurityPolicy(pages.join(""), settings);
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
  for (const pageName of ["main", "login", "host"])
    await build({
      mode: pageName,
      logLevel: "warn",
      build: { outDir: `${newBuildFolder}/dist`, sourcemap: isForDevelopment },
    });
  await buildModules("modules", `${newBuildFolder}/dist`);
  const buildId = await computeBuildId(`${newBuildFolder}/dist`);
  await insertBuildIdInFileNames(`${newBuildFolder}/dist`, buildId);
  await insertBuildIdInPages(`${newBuildFolder}/dist`, buildId);
  await copyAboutTexts(`${newBuildFolder}/dist`);
  await writeFile(`${newBuildFolder}/dist/mobile/settings.json`, `${JSON.stringify(settings, null, 2)}\n`);
  await writeManifests(`${newBuildFolder}/dist`);
  // after the manifests, because phones don't need it
  await writeContentSecurityPolicy(`${newBuildFolder}/dist/mobile`, settings);
  await keepEarlierFiles(clientFolder, `${newBuildFolder}/dist`);
  await replaceFolder(clientFolder, `${newBuildFolder}/dist`);
  console.log(`The client is ready in ${clientFolder}/`);
  if (process.argv.includes("--samples")) {
    await buildModules("e2e/modules", `${newBuildFolder}/e2e`);
    await insertBuildIdInFileNames(`${newBuildFolder}/e2e`, buildId);
    await writeManifests(`${newBuildFolder}/e2e`);
    await replaceFolder("build/e2e", `${newBuildFolder}/e2e`);
  }
} finally {
  // after a failed build, other modules may still be writing into the folder
  await rm(newBuildFolder, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
}
