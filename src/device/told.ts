/** Troubles that last, such as a full phone, are told once a day. */
import { readInPage, writeInPage } from "../app/page-store.ts";
import { screens } from "../app/screens.ts";

const aDay = 86_400_000;

/** `trouble` stays the same where the next page speaks another language. */
export function tellDaily(trouble: string, text: string): void {
  const key = `told ${trouble}`;
  if (Math.abs(Date.now() - Number(readInPage(key))) < aDay) return;
  writeInPage(key, String(Date.now()));
  screens.alert(text);
}
