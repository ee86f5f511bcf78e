import { CConfig } from "../core/config.ts";
import type { Id, RecordClass } from "../core/record.ts";
import { guarded } from "../core/rethrow.ts";

/** Records by id, from a list of the server. Most look-ups want one of thousands: each is made when somebody asks for it. */
export class IdTable<T extends object> {
  private list = new CConfig();
  private rows = new Map<string, T | undefined>();
  private readonly row: () => RecordClass<T>;

  constructor(row: () => RecordClass<T>) {
    this.row = row;
  }

  /** The list's rows stand in the subkey `path`, each under its id. */
  refill(list: CConfig, path = "Content"): void {
    this.list = list.ObtainSubkeyIfExist(path);
    this.rows = new Map();
  }

  get(id: Id): T | undefined {
    const key = String(id);
    if (!this.rows.has(key) && /^[^\\]+$/.test(key) && this.list.IsSubkeyExist(key)) {
      const row = this.row();
      // one that can't be read costs itself alone
      this.rows.set(
        key,
        guarded(() => new row(key, this.list.ObtainSubkey(key))),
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
  }

  delete(id: Id): void {
    this.rows.set(String(id), undefined);
  }
}
