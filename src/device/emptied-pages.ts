/**
 * A phone that was full or broke off may have emptied a page, which then has no script that could notice it, as
 * shell/boot/rescue.js does for the others. So the app's first page looks at those that follow.
 */
import { WebView } from "@capacitor/core";
import { fileUrl } from "../app/address.ts";
import { attempt } from "./native.ts";

const laterPages = ["/mobile/login.html", "/mobile/main.html"];

async function isEmptied(page: string): Promise<boolean> {
  const text = await attempt(async () => (await fetch(fileUrl(page), { cache: "no-store" })).text());
  return text !== undefined && !text.includes("<script");
}

/** Returns to the files that the app was installed with; they update themselves. The page ends then. */
export async function leaveEmptiedPages(): Promise<void> {
  const found = await Promise.all(laterPages.map(isEmptied));
  if (!found.includes(true)) return;
  const { path } = await WebView.getServerBasePath();
  // folders that came later are named by their time
  if (!/\/\d+$/.test(path)) return;
  await WebView.setServerAssetPath({ path: "public" });
  await new Promise(() => {});
}
