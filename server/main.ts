import { practicePassword } from "./company.ts";
import { createPracticeServer } from "./practice.ts";

const { url } = await createPracticeServer({ port: Number(process.env.PORT ?? 8080), webRoots: ["dist"] });
console.log(`The client and its practice server: ${url}
Accounts: employee, manager, hr, admin; password: ${practicePassword}`);
