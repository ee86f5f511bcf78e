import { type FunctionalComponent, h } from "vue";

/** A text, or pieces of one that have a tone of their own. */
export type Words = string | readonly (string | { text: string; tone: "ok" | "no" | "wait" | "quiet" })[];

/** Shows them as text; each piece in its colour. */
export const ShownWords: FunctionalComponent<{ words: Words }> = ({ words }) =>
  typeof words === "string"
    ? words
    : words.map((one) =>
        typeof one === "string" ? one : h("span", { style: { color: `var(--${one.tone})` } }, one.text),
      );
