/** Rows of a table of settings, which are already loaded, and functions that find them. */
import { lpk } from "../app/lpk.ts";
import type { CConfig } from "../core/config.ts";
import type { Id, ListRow, RecordClass } from "../core/record.ts";
import { IdTable } from "./id-table.ts";
import { Service } from "./service.ts";
import { type Cell, makeNoneAndAnyChoices, markFormer, type NamedRow, type SpecialChoice } from "./table-rows.ts";

/** @typeParam F the full record, which `name` accepts as well as a row */
export abstract class RowTable<R extends ListRow, F extends ListRow> extends Service {
  abstract rowClass: RecordClass<R>;

  private readonly currentRows = new IdTable<R>(() => this.rowClass);
  private readonly pastRows = new IdTable<R>(() => this.rowClass);

  name(row: R | F): string {
    return (row as { stName?: string }).stName ?? "";
  }

  /** @param bRevision true: uses the list that was loaded for a past time */
  GetNameById(id: Id, bRevision = false): string {
    return this.nameOf(id, undefined, undefined, bRevision);
  }

  GetEntityById(id: Id): R | null {
    return this.currentRows.get(id) ?? null;
  }

  /** @param bWithContent false if the tree contains the rows directly instead of in the subkey "Content" */
  refill = (tree: CConfig, bWithContent = true): void => {
    this.currentRows.refill(tree, bWithContent ? "Content" : "");
    this.onRefill(bWithContent ? tree.getSubkeyOrEmpty("Content") : tree);
  };
  /** Called after the rows have been replaced, with the tree that contained them. */
  protected onRefill(_rowsTree: CConfig): void {}

  listAllRows(bRev = false): R[] {
    // skip subkeys that aren't records: their names aren't numbers
    const rows = (bRev ? this.pastRows : this.currentRows).all.filter(({ nId }) => !Number.isNaN(nId));
    return rows.sort((a, b) => a.nId - b.nId);
  }

  makeGridRows(toRow: (row: R) => Cell[], bIncDeprecated = false, bRev = false): Cell[][] {
    return this.listAllRows(bRev)
      .filter((row) => bIncDeprecated || !row.bIsDeprecated)
      .map(toRow);
  }

  listActiveRows(): R[] {
    return this.listAllRows().filter((row) => !row.bIsDeprecated);
  }

  choices(...last: SpecialChoice[]): NamedRow[] {
    return [
      ...this.listActiveRows().map((row): NamedRow => [row.nId, this.name(row), row._stSp]),
      ...makeNoneAndAnyChoices(...last),
    ];
  }

  nameOf(id: Id, name: (row: R) => string = (row) => this.name(row), none = "<None>", bRevision = false): string {
    if (!Number(id)) return lpk(none);
    const row = bRevision ? this.pastRows.get(id) : this.GetEntityById(id);
    if (!row) return lpk("<Invalid>");
    return markFormer(name(row), row.bIsDeprecated);
  }

  put(row: R): void {
    this.currentRows.set(row.nId, row);
  }

  /** Adds a row from another response unless the table has one with this id. */
  putIfMissing(row: R): void {
    if (!this.currentRows.get(row.nId)) this.put(row);
  }

  removeListRow = (id: Id): void => this.currentRows.markAsDeleted(id);
  refillPastList = (tree: CConfig): void => this.pastRows.refill(tree);
}
