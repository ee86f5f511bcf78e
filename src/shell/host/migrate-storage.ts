/**
 * Apps that were installed before 2027 kept what counts in the page's storage and the phone's small table. Their update
 * logs nobody out, and loses no text. This file can go when they are all updated.
 */
import { readInPage, writeInPage } from "../../app/page-store.ts";
import { phone } from "../../app/phone.ts";
import { savedHost, saveHost } from "../../net/saved-login.ts";

const markOf = "mark of ";
const done = "taken over";

/** Once. It rejects when the table can't be read: the next start goes on from there. */
export async function migrateOldStorage(): Promise<void> {
  const device = phone();
  if (!device || readInPage(done) !== "") return;
  const login = readInPage("login");
  if ((await savedHost()) === "") {
    // the mark of a login names its host, too
    const marked = login.replace(/^https?:\/\/| .*/g, "");
    const read = device.readLocal("qx_domain");
    const host = (await (marked === "" ? read : read.catch(() => ""))) || marked;
    // somebody may have typed another one meanwhile
    if (host && (await savedHost()) === "") await saveHost(host);
  }
  if (login !== "") await device.writeNote("login", login);
  writeInPage("login", "");
  for (const [key, mark] of Object.entries<string>(localStorage)) {
    if (!key.startsWith(markOf)) continue;
    const name = key.slice(markOf.length);
    const text = (await device.readLocal(name)) ?? "";
    const isNewest = (await device.readNote(name)) === "";
    if (text.startsWith(mark) && isNewest) await device.writeNote(name, text.slice(mark.length));
    localStorage.removeItem(key);
  }
  writeInPage(done, "true");
}
