/** Texts in the page's language. They come from a language pack, "lpk" for short. */
import { shallowRef } from "vue";
import { CLangPack } from "../core/lang-pack.ts";
import { escapeHtml } from "../core/text.ts";

/** Reactive: texts on the screen change when the pack is loaded. */
const pack = shallowRef(new CLangPack());
let loaded = false;

export const mainPack = (): CLangPack => pack.value;
export const hasMainPack = (): boolean => loaded;

const waiting: (() => void)[] = [];

export function setMainPack(newPack: CLangPack): void {
  pack.value = newPack;
  loaded = true;
  for (const run of waiting.splice(0)) run();
}

/** Calls `run` as soon as the texts are loaded. */
export function whenTextsLoaded(run: () => void): void {
  if (loaded) run();
  else waiting.push(run);
}

type Filling = Record<string, string | number>;

/** Replaces placeholders such as "{NAME}". */
export const fill = (text: string, values: Filling = {}): string =>
  text.replace(/\{([^{}]+)\}/g, (whole, name: string) => (Object.hasOwn(values, name) ? String(values[name]) : whole));

/** Returns the text of a key. If the key has a list of texts, `index` selects one. */
export const lpk = (key: string, values?: Filling | null, index = 0): string => {
  const text = pack.value.GetTitle(key, index);
  return values ? fill(text, values) : text;
};

/** Returns the first `count` texts of a key that has a list of texts, with their indexes. */
export const lpkList = (key: string, count: number): [code: number, title: string][] =>
  Array.from({ length: count }, (_, code) => [code, lpk(key, null, code)]);

export const lpkTip = (key: string, values?: Filling): string => fill(pack.value.GetTip(key), values);

/** Returns the text of a key as markup. If the pack doesn't contain the key, the key itself is returned, escaped. */
export const lpkMarkup = (key: string): string =>
  Object.hasOwn(pack.value.GetJsonValue(), key) ? pack.value.GetTitle(key) : escapeHtml(key);
