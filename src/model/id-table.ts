import { shallowRef, triggerRef } from "vue";
import { CConfig } from "../core/config.ts";
import type { Id, RecordClass } from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { loadMissingTables } from "./missing-tables.ts";

/** Records by id, from a list of the server. Rows are parsed when they are first used, because most of thousands never are. */
export class IdTable<T extends object> {
  /** null until the list has loaded. A ref, so that views update when the list changes. */
  private readonly newest = shallowRef<CConfig | null>(null);
  private rows = new Map<string, T | undefined>();
  private readonly row: () => RecordClass<T>;

  constructor(row: () => RecordClass<T>) {
    this.row = row;
  }

  /** @param path subkey that contains one subkey per row, named by the row's id */
  refill(list: CConfig, path = "Content"): void {
    this.rows = new Map();
    this.newest.value = list.ObtainSubkeyIfExist(path);
  }

  private get list(): CConfig {
    if (!this.newest.value) loadMissingTables();
    return this.newest.value ?? new CConfig();
  }

  get(id: Id): T | undefined {
    const { list } = this;
    const key = String(id);
    if (!this.rows.has(key) && /^[^\\]+$/.test(key) && list.IsSubkeyExist(key)) {
      const row = this.row();
      // a row that fails to parse is reported and skipped, so the others still load
      this.rows.set(
        key,
        runSafely(() => new row(key, list.ObtainSubkey(key))),
      );
    }
    return this.rows.get(key);
  }

  *[Symbol.iterator](): Generator<T> {
    for (const id of new Set([...this.list.GetAllSubkeys(false), ...this.rows.keys()])) {
      const row = this.get(id);
      if (row) yield row;
    }
  }

  get all(): T[] {
    return [...this];
  }

  set(id: Id, row: T): void {
    this.rows.set(String(id), row);
    triggerRef(this.newest);
  }

  delete(id: Id): void {
    this.rows.set(String(id), undefined);
  }
}
