/** Troubles that last, such as a full phone, are told once: again only after things have worked for whoever told it. */
import { screens } from "../app/screens.ts";

const by = (who: string): string => `told by ${who}`;

export function tellOnce(who: string, text: string): void {
  if (localStorage.getItem(text) !== null) return;
  try {
    localStorage.setItem(text, by(who));
  } catch {
    // rather twice than never
  }
  screens.alert(text);
}

export function isOver(who: string): void {
  for (const [text, teller] of Object.entries(localStorage)) if (teller === by(who)) localStorage.removeItem(text);
}
