import { CConfig } from "../core/config.ts";
import { computed, type RecordClass, rows } from "../core/record.ts";
import { guarded } from "../core/rethrow.ts";
import { CNamed } from "./records/company.ts";

/** Records by id, from a list's "Content"; made at the first look-up. */
export class IdTable<T> {
  private content = new CConfig();
  private table: Map<string, T> | null = null;
  /** Fetched one by one: a list read anew may lack them still. */
  private readonly added = new Map<string, T>();
  private readonly row: RecordClass<T>;
  private readonly idOf: (row: T) => number | string;

  constructor(row: RecordClass<T>, idOf: (row: T) => number | string) {
    this.row = row;
    this.idOf = idOf;
  }

  refill(list: CConfig): void {
    this.content = list;
    this.table = null;
  }

  get(id: number | string): T | undefined {
    return this.rows.get(String(id));
  }

  set(row: T): void {
    this.added.set(String(this.idOf(row)), row);
    this.rows.set(String(this.idOf(row)), row);
  }

  get all(): T[] {
    return [...this.rows.values()];
  }

  private get rows(): Map<string, T> {
    if (!this.table) {
      // one that can't be read costs itself alone
      const row = computed((tree, id) => guarded(() => new this.row(id, tree)));
      const list = rows("Content", { row }).read(this.content, "");
      const readable = list.flatMap(({ row }) => row ?? []);
      this.table = new Map(readable.map((row) => [String(this.idOf(row)), row]));
      for (const [id, row] of this.added) if (!this.table.has(id)) this.table.set(id, row);
    }
    return this.table;
  }
}

/** value, text, search phrase, plain text, the parent's path, the path. */
export type PathRow = [
  value: number | string,
  text: string,
  sp: string,
  rawtext: string,
  parentpath: string,
  path: string,
];

/** A record's path is the names from the top down, joined by "\". A circle of parents ends the path. */
export function pathOf<T>(row: T, parentOf: (row: T) => T | undefined, nameOf: (row: T) => string): string {
  const names: string[] = [];
  const seen = new Set<T>();
  for (let next: T | undefined = row; next && !seen.has(next); next = parentOf(next)) {
    seen.add(next);
    names.unshift(nameOf(next));
  }
  return names.join("\\");
}

export function pathRow(value: number | string, name: string, phrase: string, path: string): PathRow {
  return [value, name, phrase, name, path.slice(0, Math.max(0, path.length - name.length - 1)), path];
}

export class NamedTable extends IdTable<CNamed> {
  constructor() {
    super(CNamed, (row) => row.nId);
  }

  nameOf(id: number): string {
    return this.get(id)?.stName ?? "";
  }

  pathRows(): PathRow[] {
    return this.all.map((row) => pathRow(row.nId, row.stName, row.stSp, this.pathOf(row)));
  }

  pathOf(row: CNamed): string {
    return pathOf(
      row,
      ({ nParent }) => this.get(nParent),
      ({ stName }) => stName,
    );
  }
}
