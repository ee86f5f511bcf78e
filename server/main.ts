/*
 * Starts the practice server on the port from PORT, or on 8080, and prints its address and
 * accounts. If the port is taken, it suggests the next one, such as 8081 after 8080, and exits
 * with code 1. Any other error is thrown again.
 */
import { clientFolder } from "./client-folder.ts";
import { isEnglish } from "./localize.ts";
import { practicePassword } from "./people.ts";
import { createPracticeServer, type PracticeServer } from "./practice.ts";

const port = Number(process.env.PORT ?? 8080);
export let server: PracticeServer;
try {
  server = await createPracticeServer({ port, webRoots: [clientFolder] });
  console.log(
    process.argv.includes("--restart")
      ? "The practice server has started again: log in again"
      : `The client and its practice server: ${server.url}
Accounts: employee, manager, hr, admin; password: ${practicePassword}
The company speaks ${isEnglish ? "English; for a Chinese one: COMPANY=zh" : "Chinese; for an English one: COMPANY=en"} npm start`,
  );
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
  console.error(`Port ${port} is taken; choose another: PORT=${port + 1} npm start`);
  process.exit(1);
}
