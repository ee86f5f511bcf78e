/** The rows of a table of settings: what answers at once, without the server. */
import { lpk } from "../app/lpk.ts";
import type { CConfig } from "../core/config.ts";
import type { Id, ListRow, RecordClass } from "../core/record.ts";
import { IdTable } from "./id-table.ts";
import { Service } from "./service.ts";
import { type Cell, type LastChoice, lastChoices, type NamedRow, nameInTime } from "./table-rows.ts";

/** Some look-ups also take the full record, `F`. */
export abstract class RowTable<R extends ListRow, F extends ListRow> extends Service {
  abstract row: RecordClass<R>;

  private readonly table = new IdTable<R>(() => this.row);
  private readonly pastTable = new IdTable<R>(() => this.row);

  name(row: R | F): string {
    return (row as { stName?: string }).stName ?? "";
  }

  /** `bRevision`: as it was when the past list was asked for. */
  GetNameById(id: Id, bRevision = false): string {
    return this.nameOf(id, undefined, undefined, bRevision);
  }

  GetEntityById(id: Id): R | null {
    return this.table.get(id) ?? null;
  }

  /** From the answer of a list, or of a batch that holds this table's list; without content: from its rows alone. */
  protected refill(tree: CConfig, bWithContent = true): void {
    this.table.refill(tree, bWithContent ? "Content" : "");
  }

  protected all(bRev = false): R[] {
    // only numbers are ids of records
    const rows = (bRev ? this.pastTable : this.table).all.filter(({ nId }) => !Number.isNaN(nId));
    return rows.sort((a, b) => a.nId - b.nId);
  }

  protected grid(toRow: (row: R) => Cell[], bIncDeprecated = false, bRev = false): Cell[][] {
    return this.all(bRev)
      .filter((row) => bIncDeprecated || !row.bIsDeprecated)
      .map(toRow);
  }

  protected live(): R[] {
    return this.all().filter((row) => !row.bIsDeprecated);
  }

  protected choices(...last: LastChoice[]): NamedRow[] {
    return [...this.live().map((row): NamedRow => [row.nId, this.name(row), row._stSp]), ...lastChoices(...last)];
  }

  protected nameOf(
    id: Id,
    name: (row: R) => string = (row) => this.name(row),
    none = "<None>",
    bRevision = false,
  ): string {
    if (!Number(id)) return lpk(none);
    const row = bRevision ? this.pastTable.get(id) : this.GetEntityById(id);
    if (!row) return lpk("<Invalid>");
    return nameInTime(name(row), row.bIsDeprecated);
  }

  protected put(row: R): void {
    this.table.set(row.nId, row);
  }

  /** A row that another answer brought; the table's own holds. */
  protected adopt(row: R): void {
    if (!this.table.get(row.nId)) this.put(row);
  }

  protected drop(id: Id): void {
    this.table.delete(id);
  }

  protected refillPast(tree: CConfig): void {
    this.pastTable.refill(tree);
  }
}
