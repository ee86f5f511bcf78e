/** The summary of a finished row: its title, the amount, and the other values in small type. */
import { addSpaceAfterLabel } from "../../ui/label.ts";
import type { Field, StyledText, SummaryCells } from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";

function makeDetailTexts(cells: readonly Field[]): string[] {
  const detailTexts: string[] = [];
  cells.forEach((cell, index) => {
    const previousCell = cells[index - 1];
    const isEndOfPeriod = cell.control === "day" && previousCell?.control === "day";
    // days need no label; two days one after the other are a period
    if (!isEndOfPeriod)
      detailTexts.push(cell.control === "day" ? cell.text : `${addSpaceAfterLabel(cell.label)}${cell.text}`);
    else if (cell.text !== previousCell.text) detailTexts.push(`${detailTexts.pop()} – ${cell.text}`);
  });
  return detailTexts;
}

/** Joins texts with spaces. The result is plain text if no part has a colour. */
function joinTexts(texts: readonly StyledText[]): StyledText {
  if (texts.every((one) => typeof one === "string")) return texts.join(" ");
  return texts.flatMap((one, index) => [index > 0 ? " " : "", ...(typeof one === "string" ? [one] : one)]);
}

/** True for empty values and "<None>", which the summary leaves out. */
const isEmptyOrNone = ({ text, value, noneValue }: FormField<unknown>): boolean =>
  text === "" || (noneValue !== undefined && value === noneValue);

/** Returns the texts of a row's summary, without empty values and the fields that are shown `below` it. */
export function makeRowSummary(row: object, { title, amount = [] }: SummaryCells, below: readonly Field[] = []) {
  const cells = row as Record<string, Field>;
  const titleAndAmountCells = new Set([title, ...amount].map((key) => cells[key]!));
  const otherCells = Object.values(cells).filter(
    (cell) => cell.present && !cell.hidden && !titleAndAmountCells.has(cell),
  );
  return {
    title: cells[title]!.text,
    amount: joinTexts(amount.map((key) => asFormField(cells[key]!).styledText)),
    more: makeDetailTexts(otherCells.filter((cell) => !isEmptyOrNone(asFormField(cell)) && !below.includes(cell))),
  };
}
