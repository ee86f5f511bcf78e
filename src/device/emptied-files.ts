/**
 * A phone that was full or broke off may have emptied any file. For a script the page itself notices
 * (shell/boot/rescue.js). An emptied page has nothing that could, and without its texts the main page ends before it
 * looks for new files: so the app's first page looks at these.
 */
import { WebView } from "@capacitor/core";
import { fileUrl } from "../app/address.ts";
import { attempt } from "./native.ts";

const needed = ["/mobile/login.html", "/mobile/main.html", "/lpk/en/main.json", "/lpk/chs/main.json"];

async function isEmptied(file: string): Promise<boolean> {
  const text = await attempt(async () => (await fetch(fileUrl(file), { cache: "no-store" })).text());
  return text !== undefined && /^[\s\0]*$/.test(text);
}

/** Returns to the files that the app was installed with, which update themselves. The page ends then. */
export async function leaveEmptiedFiles(): Promise<void> {
  const found = await Promise.all(needed.map(isEmptied));
  if (!found.includes(true)) return;
  const { path } = await WebView.getServerBasePath();
  // folders that came later are named by their time
  if (!/\/\d+$/.test(path)) return;
  await WebView.setServerAssetPath({ path: "public" });
  await new Promise(() => {});
}
