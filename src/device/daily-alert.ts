import { screens } from "../app/screens.ts";
import { readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";

const aDay = 86_400_000;

/** Shows an alert at most once a day. `trouble` identifies it, because the text depends on the language. */
export function alertOncePerDay(trouble: string, text: string): void {
  const key = `told ${trouble}`;
  if (Math.abs(Date.now() - Number(readLocalStorage(key))) < aDay) return;
  writeLocalStorage(key, String(Date.now()));
  screens.alert(text);
}
