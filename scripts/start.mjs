// npm start: installs what is missing, builds the client and serves it on this machine.
import { ready } from "./ready.mjs";

// the practice company's language
process.env.COMPANY ||= Intl.DateTimeFormat().resolvedOptions().locale.startsWith("zh") ? "zh" : "en";
await ready();
const { run } = await import("./run.mjs");
await run("scripts/build.ts");
await run("server/main.ts");
