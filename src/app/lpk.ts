import { shallowRef } from "vue";
import { CLangPack } from "../core/lang-pack.ts";
import { escapeHtml } from "../core/text.ts";

/** What shows follows texts that come late. */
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

/** A failure may come before the texts in which it is told. */
export function whenTextsLoaded(run: () => void): void {
  if (loaded) run();
  else waiting.push(run);
}

type Filling = Record<string, string | number>;

/** Puts values into placeholders such as "{NAME}". */
export const fill = (text: string, values: Filling = {}): string =>
  text.replace(/\{([^{}]+)\}/g, (whole, name: string) => (Object.hasOwn(values, name) ? String(values[name]) : whole));

/** The text of a key on the screen; `index` chooses from keys that stand for lists. */
export const lpk = (key: string, values?: Filling | null, index = 0): string => {
  const text = pack.value.GetTitle(key, index);
  return values ? fill(text, values) : text;
};

/** The titles of a key that stands for a list, each with its number. */
export const lpkList = (key: string, count: number): [code: number, title: string][] =>
  Array.from({ length: count }, (_, code) => [code, lpk(key, null, code)]);

export const lpkTip = (key: string, values?: Filling): string => fill(pack.value.GetTip(key), values);

/** Texts of the pack may hold markup; a key that it lacks may come from anywhere, so it stays text. */
export const lpkMarkup = (key: string): string =>
  Object.hasOwn(pack.value.GetJsonValue(), key) ? pack.value.GetTitle(key) : escapeHtml(key);
