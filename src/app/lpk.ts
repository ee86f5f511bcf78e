/** Texts in the page's language. They come from a language pack, "lpk" for short. */
import { shallowRef } from "vue";
import { CLangPack } from "../core/lang-pack.ts";
import { escapeHtml } from "../core/text.ts";

/** Reactive: texts on the screen change when the pack is loaded. */
const languagePack = shallowRef(new CLangPack());
let isPackLoaded = false;

export const getLanguagePack = (): CLangPack => languagePack.value;
export const hasLanguagePack = (): boolean => isPackLoaded;

const callbacksWaitingForTexts: (() => void)[] = [];

export function setLanguagePack(newPack: CLangPack): void {
  languagePack.value = newPack;
  isPackLoaded = true;
  for (const callback of callbacksWaitingForTexts.splice(0)) callback();
}

/** Calls `callback` as soon as the texts are loaded. */
export function runWhenTextsLoaded(callback: () => void): void {
  if (isPackLoaded) callback();
  else callbacksWaitingForTexts.push(callback);
}

type PlaceholderValues = Record<string, string | number>;

/** Replaces placeholders such as "{NAME}". */
export const fillPlaceholders = (text: string, values: PlaceholderValues = {}): string =>
  text.replace(/\{([^{}]+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );

/** Returns the text of a key. If the key has a list of texts, `index` selects one. */
export const lpk = (key: string, values?: PlaceholderValues | null, index = 0): string => {
  const text = languagePack.value.GetTitle(key, index);
  return values ? fillPlaceholders(text, values) : text;
};

/** Returns the first `count` texts of a key that has a list of texts, with their indexes. */
export const lpkList = (keyOfTexts: string, count: number): [index: number, text: string][] =>
  Array.from({ length: count }, (_, index) => [index, lpk(keyOfTexts, null, index)]);

/** Joins the items of a list with the comma of the user's language. */
export const joinList = (items: Iterable<string>): string => [...items].join(lpk(", "));

/** Returns the explanation that the pack contains for a key, besides its title. */
export const lpkTip = (key: string, values?: PlaceholderValues): string =>
  fillPlaceholders(languagePack.value.GetTip(key), values);

/** Returns the text of a key as markup. If the pack doesn't contain the key, the key itself is returned, escaped. */
export const lpkMarkup = (key: string): string =>
  Object.hasOwn(languagePack.value.getAllEntries(), key) ? languagePack.value.GetTitle(key) : escapeHtml(key);
