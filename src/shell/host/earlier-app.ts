/**
 * Apps that were installed before 2027 kept what counts in the page's storage and the phone's small table. Their update
 * logs nobody out, and loses no text. This file can go when they are all updated.
 */
import { readInPage, writeInPage } from "../../app/page-store.ts";
import { phone } from "../../app/phone.ts";
import { saveHost } from "../../net/saved-login.ts";

const markOf = "mark of ";

/** Gives the host; "" when there is nothing to take over. */
export async function takeOver(): Promise<string> {
  const [device, login] = [phone(), readInPage("login")];
  if (!device || login === "") return "";
  const host = login.replace(/^https?:\/\/| .*/g, "");
  await saveHost(host);
  await device.writeNote("login", login);
  writeInPage("login", "");
  for (const [key, mark] of Object.entries<string>(localStorage)) {
    if (!key.startsWith(markOf)) continue;
    const name = key.slice(markOf.length);
    const text = (await device.readLocal(name).catch(() => null)) ?? "";
    if (text.startsWith(mark)) await device.writeNote(name, text.slice(mark.length));
    localStorage.removeItem(key);
  }
  return host;
}
