/** The rows of the server's tables, as look-ups, choices and grids want them. */
import { lpk } from "../app/lpk.ts";
import type { ListRow } from "../core/record.ts";
import { MarkGridColumnBg } from "../core/text.ts";

export interface Page {
  nOffset?: number | null;
  nLimit?: number;
}

export type Cell = string | number;

/** A row for a grid: id, cells, times, times as text. The times' texts and the chosen columns of a retired row are grey. */
export function gridRow(row: ListRow, cells: readonly Cell[], greyed: readonly number[]): Cell[] {
  const { nId, stCreated, stTimestamp, stDeprecated } = row;
  const shown = [row.stCreatedDisValue, row.stTimestampDisValue, row.stDeprecatedDisValue];
  const all = [nId, ...cells, stCreated, stTimestamp, stDeprecated, ...shown];
  if (!row.bIsDeprecated) return all;
  const isGrey = (column: number) => greyed.includes(column) || column >= all.length - shown.length;
  return all.map((cell, column) => (isGrey(column) ? MarkGridColumnBg(cell === 0 ? "" : String(cell)) : cell));
}

/** The name of a record that may be out of service. */
export const nameInTime = (name: string, bIsDeprecated: boolean): string =>
  bIsDeprecated ? lpk("[Former] {NAME}", { NAME: name }) : name;

export type LastChoice = "<None>" | "<Any>" | false | undefined;
export type NamedRow<I = number> = [id: I, name: string, phrase: string];

/** What ends a list of choices: `lastChoices(bAddNone && "<None>", bAddAny && "<Any>")`. */
export const lastChoices = (...last: LastChoice[]): NamedRow[] =>
  last.flatMap((key) => (key ? [[0, lpk(key), ""] as NamedRow] : []));
