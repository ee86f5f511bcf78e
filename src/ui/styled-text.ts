import { type FunctionalComponent, h } from "vue";

/** A text, or pieces of one that have a tone of their own. */
export type StyledText = string | readonly (string | { text: string; tone: "ok" | "no" | "wait" | "quiet" })[];

/** Days stay whole: browsers would break them at a hyphen. */
const withDays = (text: string) =>
  text
    .split(/(\d{4}-\d\d-\d\d)/)
    .map((part, index) => (index % 2 === 0 ? part : h("span", { style: { whiteSpace: "nowrap" } }, part)));

const shown = (text: string, color?: string) => h("span", { style: { whiteSpace: "pre-wrap", color } }, withDays(text));

/** Shows them as text, in the lines in which people have typed it; each piece in its colour. */
export const StyledTextView: FunctionalComponent<{ words: StyledText }> = ({ words }) =>
  [words].flat().map((one) => (typeof one === "string" ? shown(one) : shown(one.text, `var(--${one.tone})`)));
