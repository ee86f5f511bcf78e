/** The rows of a table of settings: what answers at once, without the server. */
import { lpk } from "../app/lpk.ts";
import type { CConfig } from "../core/config.ts";
import type { Id, ListRow, RecordClass } from "../core/record.ts";
import { Service } from "./service.ts";
import { type Cell, type LastChoice, LazyTable, lastChoices, type NamedRow, nameInTime } from "./table-rows.ts";

/** Some look-ups also take the full record, `F`. */
export abstract class RowTable<R extends ListRow, F extends ListRow> extends Service {
  abstract row: RecordClass<R>;

  private readonly table = new LazyTable<R>(() => this.row);
  private readonly pastTable = new LazyTable<R>(() => this.row);

  name(row: R | F): string {
    return (row as { stName?: string }).stName ?? "";
  }

  /** `bRevision`: as it was when the past list was asked for. */
  GetNameById(id: Id, bRevision = false): string {
    return this.nameOf(id, undefined, undefined, bRevision);
  }

  GetEntityById(id: Id): R | null {
    return this.table.all.get(Number(id)) ?? null;
  }

  /** From the answer of a list, or of a batch that holds this table's list; without content: from its rows alone. */
  protected refill(tree: CConfig, bWithContent = true): void {
    this.table.refill(bWithContent ? tree.ObtainSubkeyIfExist("Content") : tree);
  }

  protected all(bRev = false): R[] {
    return [...(bRev ? this.pastTable : this.table).all.values()].sort((a, b) => a.nId - b.nId);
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
    const row = bRevision ? this.pastTable.all.get(Number(id)) : this.GetEntityById(id);
    if (!row) return lpk("<Invalid>");
    return nameInTime(name(row), row.bIsDeprecated);
  }

  protected put(row: R): void {
    this.table.all.set(row.nId, row);
  }

  /** A row that another answer brought; the table's own holds. */
  protected adopt(row: R): void {
    if (!this.table.all.has(row.nId)) this.put(row);
  }

  protected drop(id: Id): void {
    this.table.all.delete(Number(id));
  }

  protected refillPast(tree: CConfig): void {
    this.pastTable.refill(tree.ObtainSubkeyIfExist("Content"));
  }
}
