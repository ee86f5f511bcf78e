/** Troubles that last, such as a full phone, are told once a day. */

import { screens } from "../app/screens.ts";
import { readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";

const aDay = 86_400_000;

/** `trouble` stays the same where the next page speaks another language. */
export function tellDaily(trouble: string, text: string): void {
  const key = `told ${trouble}`;
  if (Math.abs(Date.now() - Number(readLocalStorage(key))) < aDay) return;
  writeLocalStorage(key, String(Date.now()));
  screens.alert(text);
}
