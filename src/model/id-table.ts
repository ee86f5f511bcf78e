import { shallowRef, triggerRef } from "vue";
import { CConfig } from "../core/config.ts";
import type { Id, RecordClass } from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { missTable } from "./missing-tables.ts";

/** Records by id, from a list of the server. Most look-ups want one of thousands: each is made when somebody asks for it. */
export class IdTable<T extends object> {
  /** Null until it has come. Who shows a row shows it anew when the list is. */
  private readonly newest = shallowRef<CConfig | null>(null);
  private rows = new Map<string, T | undefined>();
  private readonly row: () => RecordClass<T>;

  constructor(row: () => RecordClass<T>) {
    this.row = row;
  }

  /** The list's rows stand in the subkey `path`, each under its id. */
  refill(list: CConfig, path = "Content"): void {
    this.rows = new Map();
    this.newest.value = list.ObtainSubkeyIfExist(path);
  }

  private get list(): CConfig {
    if (!this.newest.value) missTable();
    return this.newest.value ?? new CConfig();
  }

  get(id: Id): T | undefined {
    const { list } = this;
    const key = String(id);
    if (!this.rows.has(key) && /^[^\\]+$/.test(key) && list.IsSubkeyExist(key)) {
      const row = this.row();
      // one that can't be read costs itself alone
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
