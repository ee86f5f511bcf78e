import type { Id, RecordClass } from "../core/record.ts";
import { IdTable } from "./id-table.ts";
import { CNamed } from "./records/company.ts";

export type PathRow = [value: Id, text: string, sp: string, rawtext: string, parentpath: string, path: string];

/** A table whose records form a tree, such as departments. */
export class PathTable<T extends { stName: string; stSp: string }> extends IdTable<T> {
  private readonly ownAndParentIdsOf: (row: T) => [own: Id, parent: Id];
  private readonly pathsByRow = new WeakMap<T, string>();

  constructor(row: () => RecordClass<T>, idsOf: (row: T) => [own: Id, parent: Id]) {
    super(row);
    this.ownAndParentIdsOf = idsOf;
  }

  nameOf(id: Id): string {
    return this.get(id)?.stName ?? "";
  }

  /** Returns the names from the root to the record, joined by "\". Stops if the parents form a cycle. */
  pathOf(id: Id): string {
    const row = this.get(id);
    if (!row) return "";
    let path = this.pathsByRow.get(row);
    if (path === undefined) {
      const rowAndAncestors = new Set<T>();
      for (
        let ancestor: T | undefined = row;
        ancestor && !rowAndAncestors.has(ancestor);
        ancestor = this.get(this.ownAndParentIdsOf(ancestor)[1])
      ) {
        rowAndAncestors.add(ancestor);
      }
      path = [...rowAndAncestors]
        .map(({ stName }) => stName)
        .reverse()
        .join("\\");
      this.pathsByRow.set(row, path);
    }
    return path;
  }

  makeRowsWithPaths(): PathRow[] {
    return this.all.map((row) => {
      const [id] = this.ownAndParentIdsOf(row);
      const { stName, stSp } = row;
      const path = this.pathOf(id);
      return [id, stName, stSp, stName, path.slice(0, Math.max(0, path.length - stName.length - 1)), path];
    });
  }
}

/** A table of sites, places, cost centres, roles or employee types. */
export class NamedTable extends PathTable<CNamed> {
  constructor() {
    super(
      () => CNamed,
      ({ nId, nParent }) => [nId, nParent],
    );
  }
}
