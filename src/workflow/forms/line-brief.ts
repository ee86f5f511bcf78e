/** A line at a glance: what it was for, how much, and what else it says. */
import type { Brief, Field } from "./field.ts";

export interface LineText {
  title: string;
  amount: string;
  more: string[];
}

/** Days and texts speak for themselves; numbers and choices need to say what they are. */
const speaks = ["day", "text", "area", "combo"];

function wordsOf(cells: readonly Field[]): string[] {
  const words: string[] = [];
  cells.forEach((cell, index) => {
    const before = cells[index - 1];
    const isSpan = cell.control === "day" && before?.control === "day";
    if (!isSpan) words.push(speaks.includes(cell.control) ? cell.text : `${cell.label} ${cell.text}`);
    else if (cell.text !== before.text) words.push(`${words.pop()} – ${cell.text}`);
  });
  return words;
}

/** Nothing that is empty takes room; neither do fields that stand below the block. */
export function lineText(row: object, { title, amount = [] }: Brief, below: readonly Field[] = []): LineText {
  const cells = row as Record<string, Field>;
  const named = new Set([title, ...amount].map((key) => cells[key]!));
  const rest = Object.values(cells).filter((cell) => cell.present && !cell.hidden && !named.has(cell));
  return {
    title: cells[title]!.text,
    amount: amount.map((key) => cells[key]!.text).join(" "),
    more: wordsOf(rest.filter((cell) => cell.text !== "" && !below.includes(cell))),
  };
}
