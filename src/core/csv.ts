export type CsvCell = string | number | boolean;

/** When a cell is put in quotes. */
export const QT_IN_DEMAND = 0;
export const QT_WITH_EMPTY = 1;
export const QT_ALWAYS = 2;

function needsQuotes(cell: string, mode: number, special: readonly string[]): boolean {
  if (mode === QT_ALWAYS || (mode === QT_WITH_EMPTY && cell === "")) return true;
  return special.some((character) => cell.includes(character));
}

function Export(
  rows: readonly (readonly CsvCell[])[],
  mode = QT_IN_DEMAND,
  lineBreak = "\r\n",
  delimiter = ",",
  quote = '"',
): string {
  const special = [delimiter, quote, ...lineBreak];
  let text = "";
  rows.forEach((row, index) => {
    if (row.length === 0) return;
    const cells = row.map((cell) => {
      const plain = String(cell);
      return needsQuotes(plain, mode, special) ? quote + plain.replaceAll(quote, quote + quote) + quote : plain;
    });
    text += (index > 0 ? lineBreak : "") + cells.join(delimiter);
  });
  return text;
}

class RecordReader {
  private position = 0;
  private readonly text: string;
  private readonly lineBreak: string;
  private readonly delimiter: string;
  private readonly quote: string;

  constructor(text: string, lineBreak: string, delimiter: string, quote: string) {
    this.text = text;
    this.lineBreak = lineBreak;
    this.delimiter = delimiter;
    this.quote = quote;
  }

  /** The next record, or null at the end and at a malformed record. */
  next(): string[] | null {
    const cells: string[] = [];
    while (this.position < this.text.length) {
      const first = this.text[this.position]!;
      if (first === this.lineBreak[0]) {
        this.position += this.lineBreak.length;
        if (cells.length === 0) continue;
        return [...cells, ""];
      }
      if (first === this.delimiter) {
        cells.push("");
        this.position += 1;
      } else {
        const cell = first === this.quote ? this.quoted() : this.plain();
        if (cell === null) return null;
        cells.push(cell);
        const end = this.text[this.position];
        if (end === undefined) return cells;
        if (end !== this.delimiter) {
          if (end !== this.lineBreak[0]) return null;
          this.position += this.lineBreak.length;
          return cells;
        }
        this.position += 1;
      }
      if (this.position >= this.text.length) return [...cells, ""];
    }
    return cells.length > 0 ? cells : null;
  }

  private plain(): string {
    const start = this.position;
    while (this.position < this.text.length) {
      const character = this.text[this.position];
      if (character === this.delimiter || character === this.lineBreak[0]) break;
      this.position += 1;
    }
    return this.text.slice(start, this.position);
  }

  private quoted(): string | null {
    let cell = "";
    let start = this.position + 1;
    for (;;) {
      const end = this.text.indexOf(this.quote, start);
      if (end < 0) return null;
      cell += this.text.slice(start, end);
      if (this.text[end + 1] !== this.quote) {
        this.position = end + 1;
        return cell;
      }
      cell += this.quote;
      start = end + 2;
    }
  }
}

function Import(text: string, lineBreak?: string, delimiter?: string, quote?: string): string[][] {
  const reader = new RecordReader(text, lineBreak || "\r\n", delimiter || ",", quote || '"');
  const rows: string[][] = [];
  for (let row = reader.next(); row !== null; row = reader.next()) rows.push(row);
  return rows;
}

export const CSV = { QT_IN_DEMAND, QT_WITH_EMPTY, QT_ALWAYS, Import, Export };
