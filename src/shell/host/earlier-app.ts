/**
 * Apps that were installed before 2027 kept what counts in the page's storage and the phone's small table. Their update
 * logs nobody out, and loses no text. This file can go when they are all updated.
 */
import { readInPage, writeInPage } from "../../app/page-store.ts";
import { phone } from "../../app/phone.ts";
import { savedHost, saveHost } from "../../net/saved-login.ts";

const markOf = "mark of ";
const done = "taken over";

/** Once. Gives the host; "" when there is none to take over. */
export async function takeOver(): Promise<string> {
  const device = phone();
  if (!device || readInPage(done) !== "") return "";
  const read = (key: string) => device.readLocal(key).catch(() => undefined);
  const [known, login] = [await read("qx_domain"), readInPage("login")];
  // the mark of a login names its host, too
  const host = known || login.replace(/^https?:\/\/| .*/g, "");
  // the next start asks again
  if (host === "" && known === undefined) return "";
  // somebody may have typed another one meanwhile
  if (host !== "" && (await savedHost()) === "") await saveHost(host);
  if (login !== "") await device.writeNote("login", login);
  writeInPage("login", "");
  for (const [key, mark] of Object.entries<string>(localStorage)) {
    if (!key.startsWith(markOf)) continue;
    const name = key.slice(markOf.length);
    const text = (await read(name)) ?? "";
    if (text.startsWith(mark)) await device.writeNote(name, text.slice(mark.length));
    localStorage.removeItem(key);
  }
  writeInPage(done, "true");
  return host;
}
