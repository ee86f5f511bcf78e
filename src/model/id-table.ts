import { shallowRef, triggerRef } from "vue";
import { CConfig } from "../core/config.ts";
import type { Id, RecordClass } from "../core/record.ts";
import { loadMissingTables } from "./missing-tables.ts";

/**
 * Rows of a list from the server, by id. They are parsed on first use: there may be thousands, and most are never used.
 */
export class IdTable<T extends object> {
  /** null until the list has loaded. A ref, so that views update when the list changes. */
  private readonly loadedTree = shallowRef<CConfig | null>(null);
  private rows = new Map<string, T | undefined>();
  private readonly getRowClass: () => RecordClass<T>;

  constructor(row: () => RecordClass<T>) {
    this.getRowClass = row;
  }

  /** @param path subkey that contains one subkey per row, named by the row's id */
  refill(list: CConfig, path = "Content"): void {
    this.rows = new Map();
    this.loadedTree.value = list.getSubkeyOrEmpty(path);
  }

  private get list(): CConfig {
    if (!this.loadedTree.value) loadMissingTables();
    return this.loadedTree.value ?? new CConfig();
  }

  get(id: Id): T | undefined {
    const { list } = this;
    const key = String(id);
    if (!this.rows.has(key) && /^[^\\]+$/.test(key) && list.IsSubkeyExist(key)) {
      const rowClass = this.getRowClass();
      this.rows.set(key, new rowClass(key, list.ObtainSubkey(key)));
    }
    return this.rows.get(key);
  }

  *[Symbol.iterator](): Generator<T> {
    for (const id of new Set([...this.list.listSubkeyNames(false), ...this.rows.keys()])) {
      const row = this.get(id);
      if (row) yield row;
    }
  }

  get all(): T[] {
    return [...this];
  }

  set(id: Id, row: T): void {
    this.rows.set(String(id), row);
    triggerRef(this.loadedTree);
  }

  markAsDeleted(id: Id): void {
    this.rows.set(String(id), undefined);
  }
}
