import { type FunctionalComponent, h } from "vue";

/** A text with coloured parts. */
export type StyledText = string | readonly (string | { text: string; tone: "ok" | "no" | "wait" | "quiet" })[];

/** Prevents line breaks within dates, where browsers would break after a hyphen. */
const keepDatesUnbroken = (text: string) =>
  text
    .split(/(\d{4}-\d\d-\d\d)/)
    .map((part, index) => (index % 2 === 0 ? part : h("span", { style: { whiteSpace: "nowrap" } }, part)));

const renderText = (text: string, color?: string) =>
  h("span", { style: { whiteSpace: "pre-wrap", color } }, keepDatesUnbroken(text));

/** Shows a `StyledText` with its line breaks. */
export const StyledTextView: FunctionalComponent<{ words: StyledText }> = ({ words }) =>
  [words].flat().map((one) => (typeof one === "string" ? renderText(one) : renderText(one.text, `var(--${one.tone})`)));
