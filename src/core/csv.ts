/**
 * Reads and writes CSV text with selectable line breaks, delimiters and quotes, and offers both
 * directions through the CSV object. Writing puts cells in quotes as far as the mode and their
 * content ask for it. Reading moves a single position forward through the text, which the nested
 * functions of parseCsv share, and yields the cells as strings.
 */
export type CsvCell = string | number | boolean;

export const quoteModeIfNeeded = 0; // quotes only where needed
export const quoteModeEmptyCellsToo = 1; // also quotes empty cells
export const quoteModeAllCells = 2; // quotes all cells

function needsQuotes(cell: string, mode: number | null | undefined, specialCharacters: readonly string[]): boolean {
  if (mode === quoteModeAllCells || (mode === quoteModeEmptyCellsToo && cell === "")) return true;
  return specialCharacters.some((character) => cell.includes(character));
}

function formatCsv(
  rows: readonly (readonly CsvCell[])[],
  mode?: number | null,
  lineBreak?: string | null,
  delimiter?: string | null,
  quote?: string | null,
): string {
  const [lineEnd, separator, quoteMark] = [lineBreak ?? "\r\n", delimiter ?? ",", quote ?? '"'];
  // The line break is split into characters, so with "\r\n" a cell with a lone "\n" is quoted,
  // too.
  const specialCharacters = [separator, quoteMark, ...lineEnd];
  let csvText = "";
  rows.forEach((row, index) => {
    if (row.length === 0) return;
    const cells = row.map((cell) => {
      const cellText = String(cell);
      return needsQuotes(cellText, mode, specialCharacters)
        ? quoteMark + cellText.replaceAll(quoteMark, quoteMark + quoteMark) + quoteMark
        : cellText;
    });
    csvText += (index > 0 ? lineEnd : "") + cells.join(separator);
  });
  return csvText;
}

/** Stops at the first malformed record. Empty lines are skipped. */
function parseCsv(
  text: string,
  lineBreak?: string | null,
  delimiter?: string | null,
  quote?: string | null,
): string[][] {
  const [lineEnd, separator, quoteMark] = [lineBreak || "\r\n", delimiter || ",", quote || '"'];
  const rows: string[][] = [];
  let position = 0;

  function readPlainCell(): string {
    const cellStart = position;
    while (position < text.length && text[position] !== separator && text[position] !== lineEnd[0]) position += 1;
    return text.slice(cellStart, position);
  }
  /** Returns null if the closing quote is missing. */
  function readQuotedCell(): string | null {
    // Each round reads up to the next quote. In `"a""b"` the first round gives a, the doubled
    // quote adds one quote, and the second round gives b.
    for (let cell = ""; ; cell += quoteMark) {
      const textStart = position + 1;
      position = text.indexOf(quoteMark, textStart);
      if (position < 0) return null;
      cell += text.slice(textStart, position);
      position += 1;
      if (text[position] !== quoteMark) return cell;
    }
  }
  function readRow(): string[] | null {
    const cells: string[] = [];
    // The step over the separator comes before the next cell is read, so "a," ends with an empty
    // second cell.
    for (; ; position += 1) {
      const cell = text[position] === quoteMark ? readQuotedCell() : readPlainCell();
      if (cell === null) return null;
      cells.push(cell);
      if (text[position] !== separator) break;
    }
    // After the last cell only the end of the text or a line break may follow; `"a"x` makes the
    // row malformed.
    return position >= text.length || text[position] === lineEnd[0] ? cells : null;
  }

  for (; position < text.length; position += lineEnd.length) {
    if (text[position] === lineEnd[0]) continue;
    const cells = readRow();
    if (!cells) break;
    rows.push(cells);
  }
  return rows;
}

export const CSV = {
  QT_IN_DEMAND: quoteModeIfNeeded,
  QT_WITH_EMPTY: quoteModeEmptyCellsToo,
  QT_ALWAYS: quoteModeAllCells,
  Import: parseCsv,
  Export: formatCsv,
};
