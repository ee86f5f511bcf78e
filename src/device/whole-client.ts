/**
 * A phone that was full, or lost its power while it wrote, leaves files of the client empty or half. Their hashes tell, and
 * only what is damaged comes anew.
 */
import { WebView } from "@capacitor/core";
import { environment } from "../app/address.ts";
import { leavePage } from "../app/leave-page.ts";
import { waitUntilIdle } from "../app/typing.ts";
import { readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";
import { once } from "../core/shared-work.ts";
import { folderInUse, mendFolder } from "./client-files.ts";
import { attempt, inTime, promptly } from "./native.ts";

/** The folder in which all files were whole; rescue.js forgets it. */
const wholeKey = "wholeClient";
/** What was written just before the power went may be lost with it: until then each start looks again. */
const untilWritten = 120_000;

/** True when files had to be mended. */
async function mend(folder: string): Promise<boolean> {
  writeLocalStorage(wholeKey, "");
  const isMended = await mendFolder(folder, environment.serverBase);
  // a phone whose clock was ahead has a folder of the future
  if (Math.abs(Date.now() - Number(folder)) > untilWritten) writeLocalStorage(wholeKey, folder);
  return isMended;
}

/** "" for the files that the app was installed with: nothing writes into them. */
const laterFolder = async (): Promise<string> => (await promptly(folderInUse)) ?? "";

/** For the app's first page: every start passes through it, and it leads to no page that is damaged. */
export async function beginWhole(): Promise<void> {
  const folder = await laterFolder();
  if (folder === "" || readLocalStorage(wholeKey) === folder) return;
  try {
    await mend(folder);
  } catch {
    // the app returns to the files that it was installed with, which update themselves
    await inTime(WebView.setServerAssetPath({ path: "public" }));
    await new Promise(() => {});
  }
}

/** For a page of which a part doesn't work: it starts anew if that was damaged. */
export const mendPage = once(() =>
  attempt(async () => {
    const folder = await laterFolder();
    if (folder === "" || !(await mend(folder))) return;
    await waitUntilIdle(30_000);
    leavePage(() => location.reload());
  }),
);
