// npm start: installs what is missing, builds the client and serves it on this machine.
import { ready } from "./ready.mjs";

await ready();
const { run } = await import("./run.mjs");
await run("scripts/build.ts");
await run("server/main.ts");
