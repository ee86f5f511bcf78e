/*
 * Checks that the aliases which `addAliases` puts on a prototype pass reads, writes and calls on
 * to the real members, from instances and from a subclass.
 */
import { expect, it } from "vitest";
import { addAliases } from "./aliases.ts";

class Table {
  rowCount = 2;
  countRows(): number {
    return this.rowCount;
  }
  listIds = () => [this.rowCount];
}
// `rowCount` and `listIds` are fields, missing from the prototype, so their aliases are
// enumerable; `GetCount` stays hidden in `for...in`, like the method `countRows`.
addAliases(Table, { GetCount: "countRows", nCount: "rowCount", GetIds: "listIds" });
type AliasedTable = Table & { GetCount(): number; nCount: number; GetIds(): number[] };

it("third-party code can call, read and replace members under their earlier names", () => {
  const table = new Table() as AliasedTable;
  table.nCount += 1;
  expect([table.GetCount(), table.nCount, table.rowCount]).toEqual([3, 3, 3]);
  const enumeratedMembers = [];
  for (const name in table) enumeratedMembers.push(name);
  expect(enumeratedMembers).toEqual(["rowCount", "listIds", "nCount", "GetIds"]);
  // The setter stores the function as this table's own `countRows`, so a new table still counts 2.
  table.GetCount = () => 7;
  expect(table.countRows()).toBe(7);
  expect(new Table().countRows()).toBe(2);
});

it("a function is the same each time, so that event listeners can be removed, and can be passed on like the member", () => {
  const table = new Table() as AliasedTable;
  const { GetCount, GetIds } = table;
  expect([table.GetCount === GetCount, table.GetIds === GetIds]).toEqual([true, true]);
  // Works without its object because the arrow function keeps its `this`; `GetCount` needs `call`.
  expect(GetIds()).toEqual([2]);
  expect(table.GetCount.call({ rowCount: 5 })).toBe(5);
});

it("a subclass can override a member under its earlier name, and call the overridden one", () => {
  class Visits extends (Table as new () => AliasedTable) {
    override GetCount(): number {
      return super.GetCount() + 10;
    }
  }
  expect(new Visits().GetCount()).toBe(12);
});
