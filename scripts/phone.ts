import { makePhoneFolder } from "./phone-folder.ts";

const folder = "build/phone";
await makePhoneFolder("dist", folder);
console.log(`The phone app's files are in ${folder}`);
