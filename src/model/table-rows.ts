/** Helpers for rows of tables: grid rows, display names, lists of choices. */
import { lpk } from "../app/lpk.ts";
import type { ListRow } from "../core/record.ts";
import { colourText } from "../core/text.ts";

export interface PageRange {
  nOffset?: number | null;
  nLimit?: number;
}

export type Cell = string | number;

/**
 * Makes a row for third-party grids: id, cells, times, times as text. `greyColumns` are the columns that are grey in
 * deprecated rows.
 */
export function gridRow(row: ListRow, cells: readonly Cell[], greyColumns: readonly number[]): Cell[] {
  const { nId, stCreated, stTimestamp, stDeprecated } = row;
  const displayTimes = [row.stCreatedDisValue, row.stTimestampDisValue, row.stDeprecatedDisValue];
  const cellsWithTimes = [nId, ...cells, stCreated, stTimestamp, stDeprecated, ...displayTimes];
  if (!row.bIsDeprecated) return cellsWithTimes;
  const isGreyColumn = (column: number) =>
    greyColumns.includes(column) || column >= cellsWithTimes.length - displayTimes.length;
  return cellsWithTimes.map((cell, column) =>
    isGreyColumn(column) ? colourText(cell === 0 ? "" : String(cell)) : cell,
  );
}

/** Puts "[Former]" before the name of a deprecated record. */
export const markFormer = (name: string, bIsDeprecated: boolean): string =>
  bIsDeprecated ? lpk("[Former] {NAME}", { NAME: name }) : name;

export type SpecialChoice = "<None>" | "<Any>" | false | undefined;
export type NamedRow<I = number> = [id: I, name: string, phrase: string];

/** Returns rows for the end of a list of choices: `makeNoneAndAnyChoices(bAddNone && "<None>", bAddAny && "<Any>")`. */
export const makeNoneAndAnyChoices = (...last: SpecialChoice[]): NamedRow[] =>
  last.flatMap((key) => (key ? [[0, lpk(key), ""] as NamedRow] : []));
