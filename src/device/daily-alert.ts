import { pageUi } from "../app/page-ui.ts";
import { readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";

const oneDayMs = 86_400_000;

/** Shows an alert at most once a day. `name` identifies the alert, whose text depends on the language. */
export function alertOncePerDay(name: string, text: string): void {
  const key = `told ${name}`;
  if (Math.abs(Date.now() - Number(readLocalStorage(key))) < oneDayMs) return;
  writeLocalStorage(key, String(Date.now()));
  pageUi.alert(text);
}
