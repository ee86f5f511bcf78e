/** A line at a glance: what it was for, how much, and what else it says. */
import { labelBeforeValue } from "../../ui/label.ts";
import type { Field, StyledText, SummaryCells } from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";

function wordsOf(cells: readonly Field[]): string[] {
  const words: string[] = [];
  cells.forEach((cell, index) => {
    const before = cells[index - 1];
    const isSpan = cell.control === "day" && before?.control === "day";
    // days speak for themselves
    if (!isSpan) words.push(cell.control === "day" ? cell.text : `${labelBeforeValue(cell.label)}${cell.text}`);
    else if (cell.text !== before.text) words.push(`${words.pop()} – ${cell.text}`);
  });
  return words;
}

/** One text, unless some of its words have a tone of their own. */
function joined(words: readonly StyledText[]): StyledText {
  if (words.every((one) => typeof one === "string")) return words.join(" ");
  return words.flatMap((one, index) => [index > 0 ? " " : "", ...(typeof one === "string" ? [one] : one)]);
}

/** "<None>" is an answer, but says no more than nothing. */
const saysNothing = ({ text, value, none }: FormField<unknown>): boolean =>
  text === "" || (none !== undefined && value === none);

/** Nothing that is empty takes room; neither do fields that stand below the block. */
export function rowSummary(row: object, { title, amount = [] }: SummaryCells, below: readonly Field[] = []) {
  const cells = row as Record<string, Field>;
  const named = new Set([title, ...amount].map((key) => cells[key]!));
  const rest = Object.values(cells).filter((cell) => cell.present && !cell.hidden && !named.has(cell));
  return {
    title: cells[title]!.text,
    amount: joined(amount.map((key) => asFormField(cells[key]!).words)),
    more: wordsOf(rest.filter((cell) => !saysNothing(asFormField(cell)) && !below.includes(cell))),
  };
}
