import { CConfig } from "../core/config.ts";
import { computed, type RecordClass, rows } from "../core/record.ts";
import { guarded } from "../core/rethrow.ts";
import { CNamed } from "./records/company.ts";

/** Records by id, from a list's "Content". Most look-ups want one of thousands: each is made when somebody asks for it. */
export class IdTable<T extends object> {
  private content = new CConfig();
  private made = new Map<string, T>();
  private isWhole = false;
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
    this.made = new Map();
    this.isWhole = false;
  }

  get(id: number | string): T | undefined {
    // nobody: not worth a look at all others
    if (id === 0) return undefined;
    const key = String(id);
    return this.made.get(key) ?? this.makeOne(key) ?? this.rows.get(key);
  }

  set(row: T): void {
    const key = String(this.idOf(row));
    this.added.set(key, row);
    this.made.set(key, row);
  }

  get all(): T[] {
    return [...this.rows.values()];
  }

  /** Most lists name their rows by their ids. */
  private makeOne(id: string): T | undefined {
    const path = `Content\\${id}`;
    if (this.isWhole || !/^[^\\]+$/.test(id) || !this.content.IsSubkeyExist(path)) return undefined;
    const row = guarded(() => new this.row(id, this.content.ObtainSubkey(path)));
    if (!row || String(this.idOf(row)) !== id) return undefined;
    this.made.set(id, row);
    return row;
  }

  private get rows(): Map<string, T> {
    if (!this.isWhole) {
      // one that can't be read costs itself alone
      const row = computed((tree, id) => guarded(() => new this.row(id, tree)));
      const list = rows("Content", { row }).read(this.content, "");
      const readable = list.flatMap(({ row }) => row ?? []);
      const whole = new Map(readable.map((row) => [String(this.idOf(row)), row]));
      for (const [id, row] of this.added) if (!whole.has(id)) whole.set(id, row);
      // somebody may hold them
      for (const [id, row] of this.made) whole.set(id, row);
      this.made = whole;
      this.isWhole = true;
    }
    return this.made;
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
