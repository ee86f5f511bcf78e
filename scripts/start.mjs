// npm start: installs what is missing, builds the client and serves it on this machine.
import { run } from "./run.mjs";

// the practice company's language
process.env.COMPANY ||= Intl.DateTimeFormat().resolvedOptions().locale.startsWith("zh") ? "zh" : "en";
await run("scripts/build.ts");
await run("server/main.ts");
