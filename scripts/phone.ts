/*
 * Copies the built client from `dist` into the phone app's folder.
 */
import { makePhoneAppFolder } from "./phone-folder.ts";

const folder = "build/phone";
await makePhoneAppFolder("dist", folder);
console.log(`The phone app's files are in ${folder}`);
