/**
 * Repairs the client's files. If the phone was full or lost its power during an update, some files may be empty or
 * incomplete. They are found by their hashes, and downloaded again.
 */
import { WebView } from "@capacitor/core";
import { environment } from "../app/address.ts";
import { reloadPage } from "../app/leave-page.ts";
import { waitUntilTypingAndRequestsEnd } from "../app/typing.ts";
import { readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";
import { once } from "../core/shared-work.ts";
import { findCurrentFolder, repairFolder } from "./client-files.ts";
import { attempt, attemptWithTimeout, withTimeout } from "./native.ts";

/** Key of the folder whose files have been checked. rescue.js removes the value. */
const checkedFolderStorageKey = "wholeClient";
/** In ms. The phone writes files to the disk with a delay, so a newer folder is checked again at the next start. */
const diskWriteDelayMs = 120_000;

/** Returns true if files were damaged. */
async function repairClient(folder: string): Promise<boolean> {
  writeLocalStorage(checkedFolderStorageKey, "");
  const wasDamaged = await repairFolder(folder, environment.serverBaseUrl);
  // `abs`, because the folder's name may be a future time if the phone's clock was wrong
  if (Math.abs(Date.now() - Number(folder)) > diskWriteDelayMs) writeLocalStorage(checkedFolderStorageKey, folder);
  return wasDamaged;
}

/** Returns "" for the files that the app was installed with: they can't be damaged. */
const findUpdatedClientFolder = async (): Promise<string> => (await attemptWithTimeout(findCurrentFolder)) ?? "";

/** Call this on the app's first page, before it opens another one. */
export async function repairClientOnStart(): Promise<void> {
  const folder = await findUpdatedClientFolder();
  if (folder === "" || readLocalStorage(checkedFolderStorageKey) === folder) return;
  try {
    await repairClient(folder);
  } catch {
    // return to the files that the app was installed with, which will then be updated
    await withTimeout(WebView.setServerAssetPath({ path: "public" }));
    await new Promise(() => {});
  }
}

/** Call this if a part of the page can't be loaded. Reloads the page if its files were damaged. */
export const repairClientAndReload = once(() =>
  attempt(async () => {
    const folder = await findUpdatedClientFolder();
    if (folder === "" || !(await repairClient(folder))) return;
    await waitUntilTypingAndRequestsEnd(30_000);
    reloadPage();
  }),
);
