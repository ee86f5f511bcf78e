import { expect, it } from "vitest";
import { addAliases } from "./aliases.ts";

it("third-party code can call, read and replace members under their earlier names", () => {
  class Table {
    rowCount = 2;
    countRows(): number {
      return this.rowCount;
    }
  }
  addAliases(Table, { GetCount: "countRows", nCount: "rowCount" });
  const table = new Table() as Table & { GetCount: () => number; nCount: number };
  table.nCount += 1;
  expect([table.GetCount(), table.nCount]).toEqual([3, 3]);
  const enumeratedMembers = [];
  for (const name in table) enumeratedMembers.push(name);
  expect(enumeratedMembers).toEqual(["rowCount", "nCount"]);
  const { GetCount } = table;
  expect(GetCount()).toBe(3);
  const prototype = Table.prototype as typeof table;
  expect(prototype.GetCount.call({ rowCount: 5 })).toBe(5);
  table.GetCount = () => 7;
  expect(table.countRows()).toBe(7);
  expect(new Table().countRows()).toBe(2);
});

it("a subclass can override a member under its earlier name, and call the overridden one", () => {
  class Table {
    countRows(): number {
      return 2;
    }
  }
  addAliases(Table, { GetCount: "countRows" });
  class Visits extends (Table as new () => Table & { GetCount(): number }) {
    override GetCount(): number {
      return super.GetCount() + 10;
    }
  }
  expect(new Visits().GetCount()).toBe(12);
});
