/**
 * App versions before 2027 stored the login, the host and unsaved input in localStorage and in the phone's key-value
 * table. After an update these values move to files. Remove this file when no such version is in use.
 */

import { phone } from "../../app/phone.ts";
import { readLocalStorage, writeLocalStorage } from "../../app/web-storage.ts";
import { readSavedHost, saveHost } from "../../net/saved-login.ts";

const textMarkKeyPrefix = "mark of ";
const migrationDoneKey = "taken over";

/** Does nothing if it has succeeded before. Rejects if the table can't be read. The next start then tries again. */
export async function migrateOldStorage(): Promise<void> {
  const device = phone();
  if (!device || readLocalStorage(migrationDoneKey) !== "") return;
  const savedLoginText = readLocalStorage("login");
  if ((await readSavedHost()) === "") {
    // a saved login begins with its host's address, which is used if the table contains no host
    const hostInLogin = savedLoginText.replace(/^https?:\/\/| .*/g, "");
    const hostInOldStorage = device.readLocal("qx_domain");
    const host = (await (hostInLogin === "" ? hostInOldStorage : hostInOldStorage.catch(() => ""))) || hostInLogin;
    // the user may have submitted another host in the meantime
    if (host && (await readSavedHost()) === "") await saveHost(host);
  }
  if (savedLoginText !== "") await device.writeSavedText("login", savedLoginText);
  writeLocalStorage("login", "");
  for (const [key, textMark] of Object.entries<string>(localStorage)) {
    if (!key.startsWith(textMarkKeyPrefix)) continue;
    const fileName = key.slice(textMarkKeyPrefix.length);
    const markedText = (await device.readLocal(fileName)) ?? "";
    const isFileMissing = (await device.readSavedText(fileName)) === "";
    if (markedText.startsWith(textMark) && isFileMissing)
      await device.writeSavedText(fileName, markedText.slice(textMark.length));
    localStorage.removeItem(key);
  }
  writeLocalStorage(migrationDoneKey, "true");
}
