// npm start: installs what is missing, builds the client and serves it on this machine. After a change it does so again.
import { readFileSync } from "node:fs";
import { installPackages } from "./install-packages.mjs";
import { bundle } from "./run.mjs";

installPackages();
// the practice company's language
process.env.COMPANY ||= Intl.DateTimeFormat().resolvedOptions().locale.startsWith("zh") ? "zh" : "en";
process.argv.push("--development");

/** Runs a program. The time in its address makes Node load the present code, not that of the last time. */
const load = (program) => import(`${program}?${Date.now()}`);

const buildClient = async () => load(await bundle("scripts/build.ts"));

let server;
let serverCode;

/** Starts the practice server. A running one stays if its code is the same, because a new one forgets logins and requests. */
async function startServer() {
  const program = await bundle("server/main.ts");
  const code = readFileSync(program, "utf8");
  if (code === serverCode) return;
  serverCode = code;
  await server?.close();
  ({ server } = await load(program));
}

async function update() {
  await startServer();
  await buildClient();
}

let timer;
let isUpdating = true;

/** Waits until the present update has ended, and a moment longer, because some editors write a file in two steps. */
function updateSoon() {
  clearTimeout(timer);
  timer = setTimeout(async () => {
    if (isUpdating) return updateSoon();
    isUpdating = true;
    await update().catch(console.error);
    isUpdating = false;
  }, 100);
}

// Vite's watcher, because Node's own misses changes on Linux after an editor has replaced a file
const { createServer } = await import("vite");
const { watcher } = await createServer({
  configFile: false,
  root: "src",
  optimizeDeps: { noDiscovery: true },
  server: { middlewareMode: true, ws: false },
});
watcher.add(["modules", "lpk", "public", "server"]).on("all", updateSoon);

await buildClient();
await startServer();
process.argv.push("--restart");
isUpdating = false;
