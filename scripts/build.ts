/** Builds what a company puts on its server: the pages, the language packs and the business modules. */
import { rm } from "node:fs/promises";
import { build } from "vite";
import { buildModules } from "./build-modules.ts";

await rm("dist", { recursive: true, force: true });
// the login page shares nothing with the main page: it must be small
for (const mode of ["main", "login"]) await build({ mode, logLevel: "warn" });
await buildModules("modules", "dist");
if (process.argv.includes("--samples")) await buildModules("e2e/modules", "build/e2e");
